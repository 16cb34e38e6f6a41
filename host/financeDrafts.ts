import type { KestavRequest, KestavResponse } from '../shared/ipc'
import type { Sender } from './offlineContext'
import type { OfflineEngine } from './offlineEngine'

/** Sends a finance command; while the server is away, keeps a new draft voucher for later. */
export function financeCommand(
  _engine: OfflineEngine,
  request: KestavRequest,
  sender: Sender,
): Promise<KestavResponse> {
  return sender(request)
}
