import { useTimeFormat } from '../../../state/timeFormat'
import { FailedState } from '../../../ui/FailedState'
import { formatShortDateTime } from '../../../ui/formatShortDateTime'
import { failureMessage } from '../../../ui/writes/failures'
import { useOrderHistory } from './queries'

export function OrderHistoryTimeline({ orderId, active }: { orderId: number; active: boolean }) {
  useTimeFormat()
  const { data: events, error, refetch } = useOrderHistory(orderId, active)
  if (events?.length)
    return (
      <ol aria-label="سجل الحركات" className="k-timeline">
        {events.map(({ id, movement, created_at, details, employee }) => (
          <li key={id}>
            <b>{movement}</b>
            {created_at && <time>{formatShortDateTime(created_at)}</time>}
            {details && <p>{details}</p>}
            <small>{employee || 'النظام'}</small>
          </li>
        ))}
      </ol>
    )
  if (error && !events) return <FailedState message={failureMessage(error)} onRetry={() => void refetch()} />
  return <p className="k-state">{events ? 'لا توجد حركات مسجلة.' : 'جارٍ تحميل السجل…'}</p>
}
