import { type MutationFilters, type QueryClient, useMutationState } from '@tanstack/react-query'
import { SessionStore, workplaceOf } from './session'

/** The write that leads to another branch; its context is the workplace that is left. */
export const SWITCH_KEY = ['branches', 'switch-scope']
const RUNNING: MutationFilters = { mutationKey: SWITCH_KEY, status: 'pending' }

export const LEAVING_BRANCH = 'يجري تبديل الفرع؛ أعد المحاولة بعد اكتماله.'

/**
 * The server may be in the next branch already, while the session, and all that is on screen, is still of the last: what is
 * sent now would mix the two.
 */
export const isLeavingBranch = (client: QueryClient): boolean =>
  client
    .getMutationCache()
    .findAll(RUNNING)
    .some(({ state }) => state.context === workplaceOf(SessionStore.getState().session))

export function useIsLeavingBranch(): boolean {
  const workplace = SessionStore((s) => workplaceOf(s.session))
  return useMutationState({ filters: RUNNING, select: ({ state }) => state.context }).includes(workplace)
}
