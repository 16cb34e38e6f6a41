import { memo, useRef } from 'react'
import { toApiError } from '../../../../api/errors'
import { type PriceBatch, pricing } from '../../../../api/kestav/pricing'
import { formatNumber } from '../../../../format'
import { usePermissionKeys } from '../../../../navigation/windowAccess'
import { BusyButton } from '../../../../ui/BusyButton'
import { useRowWindow } from '../../../../ui/lists/useRowWindow'
import { PanelCard } from '../../../../ui/PanelCard'
import { wordLabel } from '../../../../ui/wordLabel'
import { failureMessage } from '../../../../ui/writes/failures'
import { useWrite } from '../../../../ui/writes/useWrite'
import { PriceVerdictLabels } from './pricingWords'
import { PRICE_FAMILIES } from './queries'

type PriceBatchPreviewProps = { batch: PriceBatch; onApplied: () => void; onRejected: () => void }

export function PriceBatchPreview({ batch, onApplied, onRejected }: PriceBatchPreviewProps) {
  return (
    <PanelCard
      title={`معاينة: ${batch.label}`}
      className="min-h-56 flex-1 [&>.rows]:contents [@media(max-height:560px)]:min-h-80"
    >
      <ul className="flex flex-wrap gap-1.5 px-4 pb-2" aria-label="نتيجة المعاينة">
        {Object.entries(batch.counts).map(([verdict, count]) => (
          <li key={verdict} className="k-chip">
            {`${wordLabel(PriceVerdictLabels, verdict)}: ${formatNumber(count)}`}
          </li>
        ))}
        <li className="k-chip">
          <span>
            صافي التغيير للقطعة: <bdi dir="ltr">{formatNumber(batch.net_change_per_unit)}</bdi> د.ع
          </span>
        </li>
      </ul>
      <PriceRows rows={batch.rows} />
      {/* At the far end: messages appear over the near one. */}
      <div className="flex flex-wrap items-center justify-end gap-2 px-4 py-2.5">
        <Decision batch={batch} onApplied={onApplied} onRejected={onRejected} />
      </div>
    </PanelCard>
  )
}

function Decision({ batch, onApplied, onRejected }: PriceBatchPreviewProps) {
  const mayApprove = usePermissionKeys().includes('pricing.approve')
  const approve = useWrite({
    send: () => pricing.approve(batch.id),
    success: (_nothing, { result: { applied, stale, skipped } }) =>
      `طُبّق ${formatNumber(applied)} · تغيّر سعره منذ المعاينة ${formatNumber(stale)} · تُرك ${formatNumber(skipped)}`,
    report: onApplied,
    refreshes: PRICE_FAMILIES,
  })
  const reject = useWrite({ send: () => pricing.reject(batch.id), report: onRejected, refreshes: [] })
  if (batch.status !== 'draft') {
    return (
      <p className="k-soft" role="status">
        {batch.status === 'applied' ? 'طُبّقت هذه الدفعة.' : 'رُفضت هذه الدفعة.'}
      </p>
    )
  }
  // Decided already, by somebody else or by a command whose answer was lost: the server says how.
  const decided = [approve.error, reject.error].find((error) => error && toApiError(error).kind === 'conflict')
  if (decided) {
    return (
      <p className="k-soft" role="status">
        {failureMessage(decided)}
      </p>
    )
  }
  if (!mayApprove) {
    return <p className="k-soft">الدفعة محفوظة كمسودة؛ يعتمدها من يملك صلاحية «اعتماد تغييرات الأسعار».</p>
  }
  return (
    <>
      <BusyButton className="k-btn primary" busy={approve.isPending} onClick={() => approve.mutate()}>
        اعتماد وتطبيق
      </BusyButton>
      <BusyButton className="k-btn danger-quiet" busy={reject.isPending} onClick={() => reject.mutate()}>
        رفض
      </BusyButton>
    </>
  )
}

const ROW_HEIGHT = 34

const price = (value: number | null) => (value === null ? '—' : formatNumber(value))

/** Only the rows in view are drawn: a batch may change every price of the company. */
const PriceRows = memo(function PriceRows({ rows }: { rows: PriceBatch['rows'] }) {
  const scroll = useRef<HTMLElement>(null)
  const { first, last, before, after } = useRowWindow(scroll, rows.length, ROW_HEIGHT)
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the table is scrolled by keyboard
    <section ref={scroll} className="min-h-0 flex-1 overflow-auto" tabIndex={0} aria-label="أسعار الدفعة">
      <table className="k-table compact min-w-200" aria-rowcount={rows.length + 1}>
        <thead>
          <tr>
            <th>المنتج</th>
            <th className="w-33">الحالي</th>
            <th className="w-33">المقترح</th>
            <th className="w-33">الحد الآمن</th>
            <th className="w-56">الحكم</th>
          </tr>
        </thead>
        <tbody>
          {before > 0 && <tr style={{ height: before }} />}
          {rows.slice(first, last).map((row, index) => (
            <tr key={row.id} aria-rowindex={first + index + 2}>
              <td className="k-cut" title={row.name || row.ref}>
                <bdi dir="rtl">{row.name || row.ref}</bdi>
              </td>
              <td>{price(row.old_price)}</td>
              <td>{price(row.new_price)}</td>
              <td>{price(row.minimum_price)}</td>
              <td className="k-cut">
                <span className={['below_minimum', 'invalid'].includes(row.verdict) ? 'k-bad' : undefined}>
                  {PriceVerdictLabels[row.verdict]}
                </span>
                {row.applied && ' · طُبّق'}
              </td>
            </tr>
          ))}
          {after > 0 && <tr style={{ height: after }} />}
        </tbody>
      </table>
    </section>
  )
})
