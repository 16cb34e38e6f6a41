import { SessionStore } from '../state/session'
import { ShellPanelStore } from '../state/shellPanels'
import { toast } from '../state/toasts'
import { WindowStore } from '../state/windows'
import type { NavigationTarget } from './navigationTarget'
import { canRunQuickAction, QUICK_ACTION_WINDOWS } from './quickActions'
import { canOpenWindow } from './windowAccess'
import type { QuickAction } from './workspacePreferences'
import { WorkspaceStore } from './workspaceStore'

/** Opens a window at a place. The window takes the request as soon as it is active. */
export function navigateTo(target: NavigationTarget, action?: QuickAction) {
  if (!canOpenWindow(target.window, SessionStore.getState().session) || (action && !canRunQuickAction(action))) {
    toast.error('لم تعد لديك صلاحية لفتح هذا القسم')
    return
  }
  WorkspaceStore.getState().navigate(target, action)
  WindowStore.getState().open(target.window)
}

export function runQuickAction(action: QuickAction) {
  if (!canRunQuickAction(action)) return
  const window = QUICK_ACTION_WINDOWS[action]
  if (window) navigateTo({ window }, action)
  else ShellPanelStore.getState().setPaletteOpen(true)
}
