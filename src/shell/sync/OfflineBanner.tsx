import { useQueryClient } from '@tanstack/react-query'
import { RefreshCw, WifiOff } from 'lucide-react'
import { useRef, useState } from 'react'
import { ConnectionStore } from '../../state/connection'
import { OfflineStatusStore } from '../../state/offlineStatus'
import { joinClasses } from '../../ui/classes'
import { Presence, useLeaving } from '../../ui/Presence'
import { checkConnection } from '../watchers/useConnectionWatcher'

/** Says under the top bar that the server is out of reach, and what the page works from. */
export function OfflineBanner() {
  const online = ConnectionStore((s) => s.status === 'online')
  return (
    <Presence open={!online}>
      <Banner />
    </Presence>
  )
}

function Banner() {
  const pill = useRef<HTMLDivElement>(null)
  const leaving = useLeaving(pill)
  const available = OfflineStatusStore((s) => s.status.available)
  const pending = OfflineStatusStore((s) => s.status.pending)
  const [busy, setBusy] = useState(false)
  const client = useQueryClient()

  async function tryAgain() {
    setBusy(true)
    await checkConnection(client)
    setBusy(false)
  }

  return (
    <div ref={pill} className={joinClasses('k-offline', leaving && 'leaving')} role="status">
      <WifiOff className="i" />
      <span>لا يوجد اتصال بـ KESTAV</span>
      <span className="m">· {localDataNote(available, pending)}</span>
      <button type="button" disabled={busy} onClick={() => void tryAgain()}>
        <RefreshCw className={joinClasses('i s', busy && 'k-spin')} />
        إعادة المحاولة
      </button>
    </div>
  )
}

function localDataNote(available: boolean, pending: number): string {
  if (!available) return 'البيانات للقراءة فقط'
  return pending > 0 ? `آخر بيانات محفوظة · ${pending} عملية تنتظر المزامنة` : 'آخر بيانات محفوظة'
}
