import type { KestavRequest } from '../shared/ipc'
import type { OfflineSnapshot } from './offlineSnapshot'
import type { LocalAnswer } from './replyCache'

export function snapshotQuery(_snapshot: OfflineSnapshot, _request: KestavRequest): LocalAnswer | null {
  return null
}
