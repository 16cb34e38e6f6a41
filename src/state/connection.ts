import { create } from 'zustand'

/** Offline: the computer has no network. Unreachable: it has one, but the server does not answer. */
export type ConnectionStatus = 'online' | 'offline' | 'unreachable'

/** How often the session is checked while the server is out of reach, so that its return is noticed. */
export const CONNECTION_PROBE_MS = 8_000

type ConnectionState = {
  status: ConnectionStatus
  /** When the status last changed, in epoch milliseconds. */
  since: number
  setStatus: (status: ConnectionStatus) => void
}

export const ConnectionStore = create<ConnectionState>()((set, get) => ({
  status: globalThis.navigator?.onLine === false ? 'offline' : 'online',
  since: Date.now(),
  setStatus: (status) => {
    if (get().status !== status) set({ status, since: Date.now() })
  },
}))

/** For writes without an offline path. A screen that shows the state selects `status` instead. */
export const isOnline = (): boolean => ConnectionStore.getState().status === 'online'
