import { canRunQuickAction, quickActionsForWindow } from '../../navigation/quickActions'
import { canOpenWindow } from '../../navigation/windowAccess'
import type { QuickAction } from '../../navigation/workspacePreferences'
import type { WorkspaceHistory } from '../../navigation/workspaceStore'
import { SessionStore } from '../../state/session'
import type { WindowId } from '../../state/windows'

const MIN_VISITS = 5

type PinSuggestion = { window: WindowId; action: QuickAction }

/** The window that is used most of those with an action that isn't on the home yet. */
export function findPinSuggestion(
  { visits, dismissed }: Pick<WorkspaceHistory, 'visits' | 'dismissed'>,
  chosen: readonly QuickAction[],
  isDeferred: (window: WindowId) => boolean,
): PinSuggestion | null {
  const { session } = SessionStore.getState()
  let best: (PinSuggestion & { count: number }) | null = null
  for (const [id, count = 0] of Object.entries(visits)) {
    const window = id as WindowId
    if (count < MIN_VISITS || count <= (best?.count ?? 0) || dismissed.includes(window) || isDeferred(window)) continue
    const action = quickActionsForWindow(window).find((id) => !chosen.includes(id) && canRunQuickAction(id))
    if (action && canOpenWindow(window, session)) best = { window, action, count }
  }
  return best
}
