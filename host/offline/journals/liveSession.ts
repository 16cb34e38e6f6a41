import type { KestavFailure, KestavResponse } from '../../../shared/ipc'
import { type Session, sessionEnvelopeSchema } from '../../../shared/session'
import { type JournalHost, type OfflineContext, SESSION_PATH, type Sender } from '../offlineContext'
import { UNAUTHENTICATED } from './journalReplies'
import { journalScopes } from './journalScopes'

/**
 * Asks the server whether the context's user is still signed in at the same place. Offline access ends when not, or
 * when `isOver` says so of a failure. The caller has the session remembered.
 */
export async function liveSession(
  host: JournalHost,
  context: OfflineContext,
  sender: Sender,
  isOver: (failure: KestavResponse) => boolean,
): Promise<{ ok: true; session: Session } | KestavFailure> {
  const reply = await sender({ method: 'GET', path: SESSION_PATH })
  // Who has signed in meanwhile keeps offline access, whatever became of the former session.
  const isCurrent = host.context()?.id === context.id
  if (!reply.ok) {
    if (isCurrent && isOver(reply)) await host.deactivate()
    return reply
  }
  if (reply.source) return { ok: false, failure: 'network' }
  const live = sessionEnvelopeSchema.safeParse(reply.data)
  if (!live.success) return { ok: false, failure: 'invalid_response' }
  const scopeOf = (session: Session) => journalScopes(context.id, session).audit
  if (!isCurrent) return UNAUTHENTICATED
  if (scopeOf(live.data) !== scopeOf(context.session)) {
    await host.deactivate()
    return UNAUTHENTICATED
  }
  return { ok: true, session: live.data }
}
