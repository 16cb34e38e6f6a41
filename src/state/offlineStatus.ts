import { create } from 'zustand'
import type { OfflineStatus } from '../../shared/offline'

/** While nobody is signed in, and when the host gives no status. */
export const emptyOfflineStatus: OfflineStatus = {
  available: false,
  lastVerifiedAt: null,
  lastCachedAt: null,
  pending: 0,
  conflicts: 0,
  syncing: false,
  error: null,
  operations: [],
}

type OfflineStatusState = { status: OfflineStatus; set: (status: OfflineStatus) => void }

export const OfflineStatusStore = create<OfflineStatusState>()((set) => ({
  status: emptyOfflineStatus,
  set: (status) => set({ status }),
}))
