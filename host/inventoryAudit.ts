import type { KestavRequest, KestavResponse } from '../shared/ipc'
import type { JournalHost, Sender } from './offlineContext'

/** The inventory audit's command journal and its counting without the server. */
export class InventoryAudit {
  constructor(
    /** `remember` also tells the engine that the server is back. */
    readonly host: JournalHost & { isOffline(): boolean },
  ) {}

  request(request: KestavRequest, sender: Sender): Promise<KestavResponse> {
    return sender(request)
  }
}
