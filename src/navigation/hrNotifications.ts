import { hr } from '../api/kestav/hr'
import { refreshEvery } from '../api/queryClient'
import { ConnectionStore } from '../state/connection'
import { SessionStore, sessionFingerprint } from '../state/session'
import { useRead } from '../ui/lists/useRead'

const POLL_MS = 60_000

/** What the server asks this user to look at in HR. `identity` names the user's view of it. */
export function useHrNotifications(enabled = true, poll = true) {
  const session = SessionStore((s) => s.session)
  const online = ConnectionStore((s) => s.status === 'online')
  const permissions = session?.permissions ?? []
  const identity = `${sessionFingerprint(session)}${session?.hr_scope_revision ?? ''}`
  const query = useRead({
    queryKey: ['hr', 'notifications', identity],
    queryFn: () => hr.notifications(),
    enabled: enabled && online && (permissions.includes('hr.view') || permissions.includes('hr.self')),
    ...refreshEvery(poll && POLL_MS),
    // Another user's notices are never shown, not even for a moment.
    placeholderData: undefined,
  })
  return { query, identity }
}
