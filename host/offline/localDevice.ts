import type { KestavRequest, KestavResponse } from '../../shared/ipc'
import type { Session } from '../../shared/session'
import type { OfflineSnapshot } from './copies/offlineSnapshot'
import type { HRCache } from './hr/hrCache'
import type { JournalHost, Sender } from './offlineContext'
import type { OfflineStock } from './queue/offlineStock'

/** What this device holds for one server, and the way there: what works offline is written against this. */
export type LocalDevice = JournalHost & {
  readonly serverUrl: string
  readonly sender: Sender
  /** Sends a request, and notes when it tells that the server is out of reach. */
  ask(request: KestavRequest, sender: Sender): Promise<KestavResponse>
  /** The server could not be reached and has not answered since. */
  offline: boolean
  /** The server may be in another branch already. */
  readonly isChangingBranch: boolean
  /** Grows with each sign-out, sign-in and change of branch: what was known of the session before is over. */
  readonly sessionTurn: number
  /** The last trouble with local data, for the status. */
  error: string | null
  readonly snapshot: OfflineSnapshot
  readonly stock: OfflineStock
  readonly hr: HRCache
  /** Requests that ran out of time, and how many runs each still leaves to the others. */
  readonly resting: Map<string, number>
}

/** A synchronisation under way, for the scope and session that the server has confirmed in that turn. */
export type SyncRun = { device: LocalDevice; scope: string; session: Session; sessionTurn: number }
