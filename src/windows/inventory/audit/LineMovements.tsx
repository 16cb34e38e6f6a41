import { formatDateTime, formatNumber } from '../../../format'
import { useTimeFormat } from '../../../state/timeFormat'
import { useLastFailure } from '../../../ui/lists/useRead'
import { Sentence } from '../../../ui/Sentence'
import { FailureNote } from '../../../ui/writes/FailureNote'
import { AUDIT_MOVEMENT_LABELS, formatChange, labelOr } from './auditWords'
import type { LineTab } from './lineTab'
import { useAuditMovements } from './queries'

export function LineMovements({ scope, session, line, can }: LineTab) {
  useTimeFormat()
  const allowed = can('inventory.audit.investigate')
  const movements = useAuditMovements(scope, session.id, line.id, allowed)
  const failure = useLastFailure(movements)
  if (!allowed) return <p className="k-soft">عرض الحركات يحتاج صلاحية التحقيق.</p>
  const items = movements.data?.pages.flatMap((page) => page.items)
  return (
    <>
      <FailureNote error={failure} />
      {!failure && movements.isLoading && <p role="status">جارٍ تحميل الحركات…</p>}
      {items?.length === 0 && <p className="k-soft">لا توجد حركات مفصلة في مصدر الصنف.</p>}
      <ul>
        {items?.map(({ id, kind, quantity, created_at, before, after, reason }) => (
          <li key={id} className="border-b border-line py-2">
            <div className="flex justify-between gap-2 font-medium">
              {labelOr(AUDIT_MOVEMENT_LABELS, kind, 'حركة مخزون')}
              <bdi dir="ltr">{formatChange(quantity)}</bdi>
            </div>
            <p className="k-soft text-xs">
              <bdi>{formatDateTime(created_at)}</bdi> ·{' '}
              {before === null
                ? 'رصيد قبل/بعد غير مثبت'
                : `${formatNumber(before)} ← ${after === null ? '—' : formatNumber(after)}`}
            </p>
            {reason && (
              <p className="k-faint text-xs">
                <Sentence text={reason} />
              </p>
            )}
          </li>
        ))}
      </ul>
      {movements.hasNextPage && (
        <button
          type="button"
          className="k-btn sm self-center"
          disabled={movements.isFetchingNextPage}
          onClick={() => void movements.fetchNextPage()}
        >
          تحميل الحركات الأقدم
        </button>
      )}
    </>
  )
}
