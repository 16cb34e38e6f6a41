import { CloudOff } from 'lucide-react'
import { useShallow } from 'zustand/react/shallow'
import { OfflineStatusStore } from '../../state/offlineStatus'

/** Says that the lists are those of the last connection, and what waits on the device to be sent. */
export function HrOfflineBanner({ online }: { online: boolean }) {
  const states = OfflineStatusStore(
    useShallow(({ status }) =>
      status.operations
        .filter((operation) => operation.kind === 'hr' && !['done', 'cancelled'].includes(operation.status))
        .map((operation) => operation.status),
    ),
  )
  const pending = states.filter((state) => state === 'pending').length
  const lines = [
    !online && 'تُعرض بيانات آخر اتصال بالسيرفر.',
    pending > 0 && `${pending} طلب HR محفوظ محلياً وبانتظار التأكيد.`,
    states.includes('conflict') && 'توجد طلبات تحتاج مراجعة؛ افتح المزامنة من الإعدادات.',
  ].filter(Boolean)
  if (lines.length === 0) return null
  return (
    <p className="k-note" data-tone="warning" role="status">
      <CloudOff className="i s" />
      {lines.join(' ')}
    </p>
  )
}
