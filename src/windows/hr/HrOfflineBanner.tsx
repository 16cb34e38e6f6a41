import { CloudOff } from 'lucide-react'
import { useShallow } from 'zustand/react/shallow'
import { OfflineStatusStore } from '../../state/offlineStatus'
import { useDebouncedValue } from '../../ui/useDebouncedValue'

/** With a server a change waits on the device only while it is sent; the lists don't move for that. */
const SENDING_MS = 2_000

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
  const hasLasted = useDebouncedValue(lines.length > 0, online ? SENDING_MS : 0)
  if (lines.length === 0 || !hasLasted) return null
  return (
    <p className="k-note" data-tone="warning" role="status">
      <CloudOff className="i s" />
      {lines.join(' ')}
    </p>
  )
}
