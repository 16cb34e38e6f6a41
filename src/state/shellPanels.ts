import { create } from 'zustand'

/** More is the launcher. */
type ShellPanel = 'more' | 'notifications' | 'settings'
type SettingsTarget = 'assistant' | 'offline'

type ShellPanelState = {
  panel: ShellPanel | null
  paletteOpen: boolean
  settingsTarget: SettingsTarget | null
  togglePanel: (panel: ShellPanel) => void
  closePanel: () => void
  setPaletteOpen: (open: boolean) => void
  openAssistantSettings: () => void
  openOfflineSettings: () => void
  clearSettingsTarget: () => void
}

/** At most one panel is open, and never together with the command palette. */
export const ShellPanelStore = create<ShellPanelState>()((set) => {
  const openSettings = (settingsTarget: SettingsTarget) =>
    set({ panel: 'settings', paletteOpen: false, settingsTarget })
  return {
    panel: null,
    paletteOpen: false,
    settingsTarget: null,
    togglePanel: (panel) => set((state) => ({ panel: state.panel === panel ? null : panel, paletteOpen: false })),
    closePanel: () => set({ panel: null }),
    setPaletteOpen: (open) => set(open ? { paletteOpen: true, panel: null } : { paletteOpen: false }),
    openAssistantSettings: () => openSettings('assistant'),
    openOfflineSettings: () => openSettings('offline'),
    clearSettingsTarget: () => set({ settingsTarget: null }),
  }
})

/** The Escape key belongs to an open overlay. */
export function anyShellOverlayOpen(): boolean {
  const { panel, paletteOpen } = ShellPanelStore.getState()
  return panel !== null || paletteOpen
}
