import { X } from 'lucide-react'
import { memo, type ReactNode, type RefObject, useLayoutEffect, useMemo, useRef } from 'react'
import {
  type ManifestDetail,
  type ManifestIssue,
  type ManifestRow,
  SHIPMENT_CLASS_KEYS,
  type ShipmentClass,
} from '../../../api/kestav/shipping'
import { joinClasses } from '../../../ui/classes'
import { NumberInput } from '../../../ui/fields/NumberInput'
import { IconButton } from '../../../ui/IconButton'
import { pressedOnce } from '../../../ui/keys/pressedOnce'
import { TableCheckbox } from '../../../ui/lists/TableCheckbox'
import { useRowWindow } from '../../../ui/lists/useRowWindow'
import { Money } from '../../../ui/Money'
import { StatusPill } from '../../../ui/StatusPill'
import { SHIPMENT_CLASSES, shipmentClassTooltip } from '../shipmentClasses'

const ROW_HEIGHT = 44
const HEAD_HEIGHT = 34

type ManifestGridActions = {
  onCursor: (orderId: number) => void
  onMark: (orderId: number) => void
  /** A second press on the class of a row takes it away. */
  onClass: (orderId: number, name: ShipmentClass) => void
  onRemove: (orderId: number) => void
  onAllocate: (orderId: number, amount: number) => void
}

type ManifestGridProps = {
  scroll: RefObject<HTMLElement | null>
  manifest: ManifestDetail
  /** Those of the chosen filter. */
  rows: readonly ManifestRow[]
  cursor: number
  marked: ReadonlySet<number>
  classOf: (row: ManifestRow) => ShipmentClass | ''
  /** What a delivered order gets; absent while nothing is spread. */
  allocationOf?: (row: ManifestRow) => number
  editable: boolean
  onMarkAll: (on: boolean) => void
  actions: ManifestGridActions
}

/** The orders of a manifest. Only those in view are drawn: a month with a carrier holds thousands. */
export function ManifestGrid(props: ManifestGridProps) {
  const { scroll, manifest, rows, cursor, marked, classOf, allocationOf, editable, actions } = props
  const { first, last, before, after } = useRowWindow(scroll, rows.length, ROW_HEIGHT)
  const issues = useMemo(() => issuesByOrder(manifest.issues), [manifest.issues])
  useLayoutEffect(() => showRow(scroll.current, cursor), [scroll, cursor])
  useKeptFocus(scroll)
  const hasLargeSums = manifest.rows.some(({ fee, remaining }) => fee >= 100_000 || remaining >= 10_000_000)
  const allMarked = rows.length > 0 && rows.every(({ id }) => marked.has(id))

  return (
    <div className="k-panel k-table-panel">
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the table is scrolled and walked through by keyboard */}
      <section ref={scroll} className="scroll" tabIndex={0} aria-label="طلبات الكشف">
        <table
          className={joinClasses('k-table manifest-grid', hasLargeSums && 'large-sums')}
          aria-rowcount={rows.length + 1}
        >
          <thead>
            <tr>
              <th className="pick">
                <TableCheckbox label="تحديد الكل" checked={allMarked} onChange={props.onMarkAll} />
              </th>
              <th className="order">رقم الطلب</th>
              <th>العميل</th>
              <th className="due">مبلغ التحصيل</th>
              <th className="fee">أجرة النقل</th>
              {allocationOf && <th className="share">المبلغ المسدد</th>}
              <th className="status">حالة الطلب</th>
              <th className="class">التصنيف</th>
              {editable && (
                <th className="act">
                  <span className="k-sr">إزالة</span>
                </th>
              )}
            </tr>
          </thead>
          <tbody>
            {before > 0 && <tr style={{ height: before }} />}
            {rows.slice(first, last).map((row, index) => {
              const name = classOf(row)
              return (
                <GridRow
                  key={row.id}
                  row={row}
                  place={first + index}
                  name={name}
                  allocation={allocationOf && (name === 'واصل' ? allocationOf(row) : null)}
                  issue={issues.get(row.id)}
                  isCursor={first + index === cursor}
                  isMarked={marked.has(row.id)}
                  editable={editable}
                  actions={actions}
                />
              )
            })}
            {after > 0 && <tr style={{ height: after }} />}
          </tbody>
        </table>
        {rows.length === 0 && (
          <p className="k-state">
            {manifest.rows.length === 0
              ? 'ابدأ بإدخال أرقام الطلبات أو مسح البوليصات في الحقل بالأعلى'
              : 'لا توجد طلبات بهذا التصنيف'}
          </p>
        )}
      </section>
    </div>
  )
}

type GridRowProps = {
  row: ManifestRow
  place: number
  name: ShipmentClass | ''
  /** Null for an order that isn't delivered; absent without that column. */
  allocation?: number | null
  issue?: RowIssue
  isCursor: boolean
  isMarked: boolean
  editable: boolean
  actions: ManifestGridActions
}

const GridRow = memo(function GridRow(props: GridRowProps) {
  const { row, name, allocation, issue, isCursor, isMarked, editable, actions } = props
  const { id } = row
  return (
    <tr
      aria-rowindex={props.place + 2}
      {...{ 'aria-selected': isMarked }}
      className={joinClasses(isCursor && 'cursor')}
      onClick={({ target }) => {
        if (!(target as Element).closest('[data-own-press]')) actions.onCursor(id)
      }}
    >
      <td className="pick">
        <TableCheckbox label={`تحديد ${id}`} checked={isMarked} onChange={() => actions.onMark(id)} />
      </td>
      <td>
        <div className="k-cut">
          {issue && (
            <span
              className="manifest-dot"
              data-tone={issue.severity === 'error' ? 'danger' : 'warning'}
              role="img"
              aria-label={issue.messages}
              title={issue.messages}
            />
          )}
          <b className="k-ltr">#{id}</b>
        </div>
        {row.waybills.length > 0 && <div className="sub k-cut k-ltr">{row.waybills.join(' · ')}</div>}
      </td>
      <td>
        <div className="k-cut" title={row.customer_name || undefined}>
          {row.customer_name || '—'}
        </div>
        <div className="sub k-cut">{row.customer_city}</div>
      </td>
      <td>
        <Money exact amount={row.remaining} />
      </td>
      <td className="fee">
        <Fee row={row} />
      </td>
      {allocation !== undefined && (
        <td>
          <Allocation row={row} amount={allocation} onChange={editable ? actions.onAllocate : undefined} />
        </td>
      )}
      <td className="status k-soft">{row.status}</td>
      <td className="class">
        {editable ? (
          <ClassChoice id={id} name={name} onChoose={actions.onClass} />
        ) : name ? (
          <StatusPill label={name} tone={SHIPMENT_CLASSES[name].tone} />
        ) : (
          '—'
        )}
      </td>
      {editable && (
        <td className="act" data-own-press>
          <IconButton
            label={`إزالة ${id} من الكشف`}
            size="small"
            tabIndex={isCursor ? 0 : -1}
            onClick={pressedOnce(() => actions.onRemove(id))}
          >
            <X className="i s" />
          </IconButton>
        </td>
      )}
    </tr>
  )
})

function Fee({ row: { fee, fee_due } }: { row: ManifestRow }): ReactNode {
  if (fee === 0) return '—'
  if (fee_due > 0) return <Money exact amount={fee} />
  return (
    <s className="opacity-55" title="خُصمت سابقاً — لا تُخصم مرة ثانية">
      <Money exact amount={fee} />
    </s>
  )
}

type AllocationProps = {
  row: ManifestRow
  amount: number | null
  onChange?: (orderId: number, amount: number) => void
}

function Allocation({ row: { id, remaining }, amount, onChange }: AllocationProps): ReactNode {
  if (amount === null) return '—'
  if (!onChange) return <Money exact amount={amount} />
  return (
    <NumberInput
      className="manifest-share"
      label={`المبلغ المسدد للطلب ${id}`}
      value={amount}
      onChange={(entered) => onChange(id, Math.min(entered, remaining))}
    />
  )
}

type ClassChoiceProps = {
  id: number
  name: ShipmentClass | ''
  onChoose: (orderId: number, name: ShipmentClass) => void
}

/** Its buttons never take the focus, so that what is scanned next doesn't press the last one again. */
const ClassChoice = ({ id, name, onChoose }: ClassChoiceProps) => (
  <div className="k-seg sm" role="radiogroup" aria-label={`تصنيف ${id}`} data-own-press data-keeps-focus>
    {SHIPMENT_CLASS_KEYS.map((key) => (
      <button
        key={key}
        type="button"
        tabIndex={-1}
        {...{ role: 'radio', 'aria-checked': key === name }}
        data-tone={SHIPMENT_CLASSES[key].tone}
        title={shipmentClassTooltip(key)}
        onClick={pressedOnce(() => onChoose(id, key))}
      >
        {key}
      </button>
    ))}
  </div>
)

type RowIssue = { severity: ManifestIssue['severity']; messages: string }

function issuesByOrder(issues: readonly ManifestIssue[]): Map<number, RowIssue> {
  const found = new Map<number, RowIssue>()
  for (const { order_id, severity, message } of issues) {
    if (order_id === null) continue
    const known = found.get(order_id)
    found.set(order_id, {
      severity: known?.severity === 'error' ? 'error' : severity,
      messages: known ? `${known.messages}\n${message}` : message,
    })
  }
  return found
}

/** Scrolls no further than the row needs. It may not be drawn yet. */
function showRow(scroll: HTMLElement | null, index: number) {
  if (!scroll || index < 0) return
  const top = index * ROW_HEIGHT
  const room = scroll.clientHeight - HEAD_HEIGHT - ROW_HEIGHT
  if (top < scroll.scrollTop) scroll.scrollTop = top
  else if (top > scroll.scrollTop + room) scroll.scrollTop = top - room
}

/** A row that goes takes the focus with it, and the keys after it would reach nobody. */
function useKeptFocus(scroll: RefObject<HTMLElement | null>) {
  const hadFocus = useRef(false)
  useLayoutEffect(() => {
    const element = scroll.current
    if (!element) return
    if (hadFocus.current && document.activeElement === document.body) element.focus({ preventScroll: true })
    hadFocus.current = element.contains(document.activeElement)
  })
}
