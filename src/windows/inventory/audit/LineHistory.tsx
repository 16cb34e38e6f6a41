import type { AuditHistoryPage } from '../../../../shared/inventoryAudit'
import { formatDateTime, formatNumber } from '../../../format'
import { useTimeFormat } from '../../../state/timeFormat'
import { pressedOnce } from '../../../ui/keys/pressedOnce'
import { FailureNote } from '../../../ui/writes/FailureNote'
import { AUDIT_ACTION_LABELS, labelOr } from './auditWords'
import type { LineTab } from './lineTab'
import { useAuditHistory } from './queries'
import { ReasonField } from './ReasonField'

const HISTORY_PAGE = 30

/** What the product is, who did what with its count, and taking it out of the count. */
export function LineHistory(props: LineTab & { page: number; onPage: (page: number) => void }) {
  const { scope, session, line, can, busy, reason, onReason, onCommand, page, onPage } = props
  useTimeFormat()
  const { data: history, error, isLoading } = useAuditHistory(scope, session.id, line.id, page)
  const { product, id: line_id, version } = line
  const decides = can('inventory.audit.review') && session.status === 'counting'
  const cannotDecide = busy || !reason.trim()
  return (
    <>
      <div>
        {product.model && <p>{product.model}</p>}
        <p>الوحدة: {product.unit}</p>
        {product.unit_cost !== undefined && <p>تكلفة الوحدة: {formatNumber(product.unit_cost)} د.ع</p>}
        <p>
          آخر عد: <bdi>{line.counted_at ? formatDateTime(line.counted_at) : 'لم يثبت العد'}</bdi>
        </p>
      </div>
      <h3 className="font-semibold">سجل العد والمراجعة</h3>
      {decides && (
        <section className="k-box flex flex-col gap-2">
          <p className="k-soft">سبب الاستبعاد أو إغلاق إدخال مفتوح</p>
          <ReasonField label="سبب قرار الجرد" reason={reason} onReason={onReason} />
          <button
            type="button"
            className="k-btn"
            disabled={cannotDecide}
            onClick={pressedOnce(() =>
              onCommand({ action: 'exclude', line_id, version, excluded: !line.excluded, reason }),
            )}
          >
            {line.excluded ? 'إعادة الصنف للجرد' : 'استبعاد الصنف بسبب موثق'}
          </button>
          {line.count_open && (
            <button
              type="button"
              className="k-btn"
              disabled={cannotDecide}
              onClick={() => onCommand({ action: 'release_ticket', line_id, version, reason })}
            >
              إغلاق الإدخال المفتوح بمراجعة المسؤول
            </button>
          )}
        </section>
      )}
      {!history && <FailureNote error={error} missing="السجل" />}
      {isLoading && <p className="k-soft">جارٍ تحميل السجل…</p>}
      {history && (
        <>
          <ul className="k-timeline">
            {history.items.map((entry) => (
              <HistoryEntry key={entry.id} entry={entry} />
            ))}
          </ul>
          <nav className="flex items-center justify-center gap-3" aria-label="صفحات السجل">
            <button type="button" className="k-btn sm" disabled={page === 1} onClick={() => onPage(page - 1)}>
              الأحدث
            </button>
            {page}
            <button
              type="button"
              className="k-btn sm"
              disabled={page * HISTORY_PAGE >= history.total}
              onClick={() => onPage(page + 1)}
            >
              الأقدم
            </button>
          </nav>
        </>
      )}
    </>
  )
}

function HistoryEntry({ entry }: { entry: AuditHistoryPage['items'][number] }) {
  const { action, actor_name, created_at, detail } = entry
  const why = [detail.reason, detail.notes].find((text) => typeof text === 'string' && text)
  return (
    <li>
      <b>{actor_name}</b>
      <time>
        <bdi>{formatDateTime(created_at)}</bdi>
      </time>
      <div>
        {labelOr(AUDIT_ACTION_LABELS, action, 'إجراء جرد')}
        {'before' in detail && ` · ${countText(detail.before)} ← ${countText(detail.after)}`}
      </div>
      {why !== undefined && <small>{String(why)}</small>}
    </li>
  )
}

const countText = (value: unknown) => (typeof value === 'number' ? formatNumber(value) : 'غير مجرود')
