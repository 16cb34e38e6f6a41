import type { KestavRequest } from '../shared/ipc'
import type { HrStatus } from '../shared/offline'
import type { ContextProvider, Sender } from './offlineContext'
import type { OfflineDatabase } from './offlineDatabase'
import type { LocalAnswer } from './replyCache'

/** The staff's data for reading without the server. */
export class HRCache {
  constructor(
    readonly store: OfflineDatabase,
    readonly context: ContextProvider,
    readonly sender: Sender,
    readonly now: () => number,
  ) {}

  async download(): Promise<void> {}

  status(): HrStatus {
    return { ready: false, people: 0, savedAt: null, stale: false }
  }

  query(_request: KestavRequest): LocalAnswer | null {
    return null
  }
}
