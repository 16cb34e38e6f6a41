import { Expand, LogOut, Settings } from 'lucide-react'
import { desktopBridge } from '../../api/bridge'
import { WindowRegistry } from '../../navigation/windowRegistry'
import { ShellPanelStore } from '../../state/shellPanels'
import { type WindowId, WindowStore } from '../../state/windows'
import type { Icon } from '../../ui/icon'
import type { NavigationItem } from './navigationTree'
import { openNavigationItem } from './permittedNavigation'

/** One entry of the quick search. */
export type PaletteCommand = {
  id: string
  label: string
  icon: Icon
  run: () => void
  /** Shown at the row's far end. */
  hint?: string
  /** Searched, never shown. */
  keywords?: string[]
}

const paletteCommand = (icon: Icon, id: string, label: string, run: () => void, hint?: string): PaletteCommand => ({
  icon,
  id,
  label,
  run,
  hint,
})

const shortcutOf = (id: WindowId) => `Ctrl+${WindowRegistry[id].shortcut}`

/** Windows with a button of their own, the pages of the navigation tree, and what the application itself can do. */
export function buildPaletteCommands(
  windows: WindowId[],
  pages: NavigationItem[],
  signOut: () => void,
): PaletteCommand[] {
  const opensWindow = ({ target }: NavigationItem, id: WindowId) => target.kind === 'window' && target.window === id
  const isListed = (id: WindowId) => !WindowRegistry[id].moreOnly && !pages.some((page) => opensWindow(page, id))
  return [
    ...windows.filter(isListed).map((id) => {
      const { icon, title, navLabel } = WindowRegistry[id]
      const open = () => WindowStore.getState().open(id)
      return { ...paletteCommand(icon, `open-${id}`, `فتح ${title}`, open, shortcutOf(id)), keywords: [navLabel] }
    }),
    ...pages.map((page) => {
      const { icon, id, label, description, keywords, target } = page
      const hint = target.kind === 'window' ? shortcutOf(target.window) : undefined
      return {
        ...paletteCommand(icon, `nav-${id}`, label, () => openNavigationItem(page), hint),
        keywords: description ? [...keywords, description] : keywords,
      }
    }),
    paletteCommand(Expand, 'toggle-maximize', 'تكبير / استعادة نافذة التطبيق', () => void toggleMaximize()),
    paletteCommand(Settings, 'settings', 'الإعدادات', () => ShellPanelStore.getState().togglePanel('settings')),
    paletteCommand(LogOut, 'sign-out', 'تسجيل الخروج', signOut),
  ]
}

async function toggleMaximize() {
  try {
    await desktopBridge().window.toggleMaximize()
  } catch (error) {
    console.warn('[window] toggle failed', error)
  }
}
