import { baghdadToday } from '../../../shared/baghdadTime'
import { PageDetailsStore } from '../../navigation/pageDetails'
import { CurrentTargetStore } from '../../navigation/windowNavigation'
import { WindowRegistry } from '../../navigation/windowRegistry'
import { SessionStore } from '../../state/session'
import { WindowStore } from '../../state/windows'

/** What the user is looking at, for the model and for the panel's header. */
export function pageContext() {
  const { active } = WindowStore.getState()
  const { session } = SessionStore.getState()
  const { target } = CurrentTargetStore.getState()
  return {
    page: active ? WindowRegistry[active].title : 'الرئيسية',
    target: active && (target?.window === active ? target : { window: active }),
    view: (active && PageDetailsStore.getState().details[active]) ?? null,
    ...(session?.branch && { branch: session.branch.name }),
    branch_scope: session?.branch_scope,
    date: baghdadToday(),
    version: APP_VERSION,
  }
}
