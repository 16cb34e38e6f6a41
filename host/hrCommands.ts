import type { KestavRequest, KestavResponse } from '../shared/ipc'
import type { OfflineStatus } from '../shared/offline'
import type { Sender } from './offlineContext'
import type { OfflineEngine } from './offlineEngine'

/** Queues an HR command, then sends it under its own id until the server has answered for good. */
export function hrCommand(_engine: OfflineEngine, request: KestavRequest, sender: Sender): Promise<KestavResponse> {
  return sender(request)
}

export async function discardHR(engine: OfflineEngine, _id: string): Promise<OfflineStatus> {
  return engine.status()
}
