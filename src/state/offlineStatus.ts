import { create } from 'zustand'
import { emptyOfflineStatus, type OfflineStatus } from '../../shared/offline'

type OfflineStatusState = { status: OfflineStatus; set: (status: OfflineStatus) => void }

export const OfflineStatusStore = create<OfflineStatusState>()((set) => ({
  status: emptyOfflineStatus,
  set: (status) => set({ status }),
}))
