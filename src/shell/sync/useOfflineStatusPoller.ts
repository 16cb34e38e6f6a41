import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect, useRef } from 'react'
import type { OfflineStatus } from '../../../shared/offline'
import { emptyOfflineStatus } from '../../../shared/offline'
import { desktopBridge, isDesktop } from '../../api/bridge'
import { OfflineStatusStore } from '../../state/offlineStatus'
import { SessionStore, workplaceOf } from '../../state/session'

const POLL_MS = 2_000

/** Brings the host's local state into the page and fetches everything again when that state has changed the data. */
export function useOfflineStatusPoller() {
  const client = useQueryClient()
  const signedIn = SessionStore((s) => s.status === 'signed_in')
  const workplace = SessionStore((s) => workplaceOf(s.session))
  const { data } = useQuery({
    queryKey: ['offline', workplace],
    queryFn: async () => (isDesktop() && (await desktopBridge().offline?.status())) || emptyOfflineStatus,
    enabled: signedIn,
    refetchInterval: POLL_MS,
    retry: false,
    placeholderData: undefined,
  })
  const status = signedIn ? data : undefined
  const last = useRef<{ workplace: string; fingerprint: string } | null>(null)

  useEffect(() => {
    OfflineStatusStore.getState().set(status ?? emptyOfflineStatus)
    const before = last.current
    last.current = status ? { workplace, fingerprint: fingerprintOf(status) } : null
    if (before && last.current && before.workplace === workplace && before.fingerprint !== last.current.fingerprint) {
      void client.invalidateQueries()
    }
  }, [status, workplace, client])
}

/** Changes when the host's local data did: an operation is done, or a new copy or HR bundle has been saved. */
function fingerprintOf({ operations, snapshot, hr }: OfflineStatus): string {
  const done = operations.filter((operation) => operation.status === 'done').map((operation) => operation.id)
  return `${done.sort().join(',')}:${snapshot?.capturedAt ?? ''}:${hr?.savedAt ?? ''}`
}
