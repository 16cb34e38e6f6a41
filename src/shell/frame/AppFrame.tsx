import { useMemo } from 'react'
import { AssistantPanel } from '../../assistant/AssistantPanel'
import { usePermittedWindows } from '../../navigation/windowAccess'
import { WindowRegistry } from '../../navigation/windowRegistry'
import { SessionStore } from '../../state/session'
import { anyShellOverlayOpen, ShellPanelStore } from '../../state/shellPanels'
import { WindowStore } from '../../state/windows'
import { isVisible } from '../../ui/dialogs/focusable'
import { useWorkspaceActivation } from '../../windows/workspace/useWorkspaceActivation'
import { WorkspaceHome } from '../../windows/workspace/WorkspaceHome'
import { buildPaletteCommands } from '../launcher/paletteCommands'
import { usePermittedNavigation } from '../launcher/permittedNavigation'
import { QuickSearchPalette } from '../launcher/QuickSearchPalette'
import { useDisplayPreferences } from '../settings/useDisplayPreferences'
import { useMessageAfterReload } from '../signIn/messageAfterReload'
import { SigningOutCover } from '../signIn/SigningOutCover'
import { useSignOut } from '../signIn/useSignOut'
import { OfflineBanner } from '../sync/OfflineBanner'
import { useOperationsAlerts } from '../watchers/useOperationsAlerts'
import { useWarmupPrefetch } from '../watchers/useWarmupPrefetch'
import { useGlobalShortcuts } from './shortcuts'
import { TopNavigationBar } from './TopNavigationBar'
import { WindowStage } from './WindowStage'

/** Everything that a signed-in user sees. */
export function AppFrame() {
  useDisplayPreferences(true)
  useWorkspaceActivation()
  useOperationsAlerts()
  useMessageAfterReload()
  const paletteOpen = ShellPanelStore((s) => s.paletteOpen)
  const { setPaletteOpen } = ShellPanelStore.getState()
  const { mutate: signOut } = useSignOut()
  const windows = usePermittedWindows()
  const { items } = usePermittedNavigation()
  useWarmupPrefetch(windows)
  const commands = useMemo(() => buildPaletteCommands(windows, items, () => signOut()), [windows, items, signOut])

  const toggleWindow = Object.fromEntries(
    windows.map((id) => [`ctrl+${WindowRegistry[id].shortcut}`, () => WindowStore.getState().toggle(id)]),
  )
  const settingsOpen = ShellPanelStore((s) => s.panel === 'settings')
  const signedIn = SessionStore((s) => s.status === 'signed_in')
  useGlobalShortcuts(
    // The frame is still there while it fades out after the sign-out.
    signedIn ? { ...toggleWindow, 'ctrl+k': () => setPaletteOpen(!paletteOpen), escape: closeInnermost } : {},
  )

  return (
    <>
      {/* Tab stays in the settings window while it covers the page. */}
      <div inert={!signedIn || settingsOpen}>
        <div className="k-app">
          <TopNavigationBar />
          <div className="k-stage">
            <OfflineBanner />
            <WorkspaceHome />
            <WindowStage />
          </div>
        </div>
        <AssistantPanel />
      </div>
      <QuickSearchPalette open={paletteOpen} commands={commands} onClose={() => setPaletteOpen(false)} />
      <SigningOutCover />
    </>
  )
}

/** An Escape that no layer took. */
function closeInnermost() {
  if (!anyShellOverlayOpen() && !isAnythingOver()) WindowStore.getState().close()
}

/** A dialog or drawer that is on screen; window frames carry the dialog role as well. */
const isAnythingOver = () =>
  [...document.querySelectorAll('[role="dialog"]:not([data-window]), [role="complementary"]')].some(isVisible)
