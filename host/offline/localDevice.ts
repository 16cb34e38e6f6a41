import type { Session } from '../../shared/session'
import type { OfflineSnapshot } from './copies/offlineSnapshot'
import type { HRCache } from './hr/hrCache'
import type { JournalHost, Sender } from './offlineContext'
import type { OfflineStock } from './queue/offlineStock'

/** What this device holds for one server, and the way there: what works offline is written against this. */
export type LocalDevice = JournalHost & {
  readonly serverUrl: string
  readonly sender: Sender
  /** The server could not be reached and has not answered since. */
  offline: boolean
  /** The last trouble with local data, for the status. */
  error: string | null
  readonly snapshot: OfflineSnapshot
  readonly stock: OfflineStock
  readonly hr: HRCache
}

/** A synchronisation under way, for the scope and session that the server has just confirmed. */
export type SyncRun = { device: LocalDevice; scope: string; session: Session }
