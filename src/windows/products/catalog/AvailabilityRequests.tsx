import { RefreshCw } from 'lucide-react'
import { formatDateTime } from '../../../format'
import { useTimeFormat } from '../../../state/timeFormat'
import { useRead } from '../../../ui/lists/useRead'
import { PanelCard } from '../../../ui/PanelCard'
import { ReadState } from '../ReadState'
import { availabilityRequestsQuery } from './queries'

/** Customers who want to be called when a model can be had. */
export function AvailabilityRequests({ enabled }: { enabled: boolean }) {
  useTimeFormat()
  const read = useRead({ ...availabilityRequestsQuery, enabled })
  const { data: requests, isFetching, refetch } = read
  return (
    <PanelCard
      className="min-h-0 overflow-auto"
      title="طلبات توفير من الزبائن"
      actions={
        <button type="button" className="k-btn sm" disabled={isFetching} onClick={() => void refetch()}>
          <RefreshCw className="i" />
          تحديث
        </button>
      }
    >
      <p className="k-soft pb-2">ليست طلبات شراء: زبون طلب موديلاً غير متوفر ليُتصل به بالسعر والموعد.</p>
      <ReadState read={read} />
      {requests?.length === 0 && <p className="k-faint pb-2">لا طلبات بعد</p>}
      <ul aria-label="طلبات توفير من الزبائن">
        {requests?.map(({ id, product, customer_name, phone, city, created_at, note }) => (
          <li key={id} className="border-line border-t py-2">
            <div className="flex flex-wrap items-baseline justify-between gap-3">
              <span>
                <b>{product}</b>
                {` — ${customer_name} `}
                <span className="k-ltr">{phone}</span>
                {city && ` · ${city}`}
              </span>
              <time className="k-faint text-xs">{formatDateTime(created_at)}</time>
            </div>
            {note && <p className="k-soft">{note}</p>}
          </li>
        ))}
      </ul>
    </PanelCard>
  )
}
