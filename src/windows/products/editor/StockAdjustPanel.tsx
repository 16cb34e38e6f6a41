import { useRef, useState } from 'react'
import { type ProductDetails, products } from '../../../api/kestav/products'
import { announceSavedForm } from '../../../api/request'
import { formatNumber } from '../../../format'
import { DRAFT_SCOPE } from '../../../marks'
import { toast } from '../../../state/toasts'
import { ConfirmDialog } from '../../../ui/dialogs/ConfirmDialog'
import { FigureInput } from '../../../ui/fields/FigureInput'
import { SegmentedChoice } from '../../../ui/fields/SegmentedChoice'
import { SelectField } from '../../../ui/fields/SelectField'
import { failureMessage } from '../../../ui/writes/failures'
import { useCommand } from '../../../ui/writes/useCommand'

const StockAdjustReasons = ['جرد', 'تلف', 'خطأ إدخال', 'مرتجع للمورد']
const DIRECTIONS = [
  { value: 1, label: 'إضافة' },
  { value: -1, label: 'خصم' },
]

/** `stock`: the pieces that were there before, as the user saw them. */
type StockAdjustment = { change: number; reason: string; option: string | undefined; stock: number }

type StockAdjustPanelProps = {
  product: ProductDetails
  /** When it was last read, in epoch milliseconds. */
  readAt: number
  onReread: () => void
}

/** Adds pieces to the product's stock or takes them out, at once and with a reason. */
export function StockAdjustPanel({ product, readAt, onReread }: StockAdjustPanelProps) {
  const { colors, has_colors, option_axes } = product
  const [chosen, setOption] = useState(colors[0]?.name ?? '')
  const [direction, setDirection] = useState(1)
  const [quantity, setQuantity] = useState(1)
  const [reason, setReason] = useState(StockAdjustReasons[0] ?? '')
  const [asks, setAsks] = useState(false)
  const panel = useRef<HTMLDivElement>(null)

  const option = colors.find(({ name }) => name === chosen)
  const stockOf = (option?: string) =>
    has_colors ? (colors.find(({ name }) => name === option)?.qty ?? 0) : product.current_stock
  const stock = stockOf(chosen)
  const after = stock + direction * quantity
  const adjust = useCommand<StockAdjustment, { message: string }>('reread', {
    record: `products/${product.id}/stock`,
    readAt,
    says: 'لم يصل تأكيد الخادم وقد يكون التعديل نُفّذ. راجع المخزون الحالي قبل إعادته.',
    send: ({ body: { change, reason, option } }) => products.adjustStock(product.id, change, reason, option),
    success: (_body, { message }) => message,
    onSaved() {
      setAsks(false)
      // The question had the focus when the request began.
      announceSavedForm(panel.current)
    },
    onFailed(error) {
      setAsks(false)
      toast.error(failureMessage(error))
    },
    refreshes: ['products', 'pos'],
  })

  return (
    <div ref={panel} className="k-box mt-2.5 grid gap-2.5" {...DRAFT_SCOPE}>
      {has_colors && (
        <SelectField
          aria-label={option_axes?.length ? 'خيار تعديل المخزون' : 'لون تعديل المخزون'}
          value={chosen}
          onChange={setOption}
          options={colors.map(({ name, qty }) => ({ value: name, label: `${name} — ${formatNumber(qty)} قطعة` }))}
        />
      )}
      <div className="flex flex-wrap items-center gap-2.5">
        <SegmentedChoice label="اتجاه التعديل" value={direction} options={DIRECTIONS} onChange={setDirection} />
        <FigureInput
          className="num w-24"
          aria-label="كمية التعديل"
          maxLength={9}
          least={1}
          value={String(quantity)}
          onChange={(digits) => setQuantity(Number(digits) || 1)}
        />
        <span className="k-soft">
          المخزون بعد التعديل: <b className={`k-ltr ${after < 0 ? 'k-bad' : 'text-ink'}`}>{formatNumber(after)}</b>
        </span>
      </div>
      <div className="flex flex-wrap items-center gap-2">
        <span className="k-soft">السبب:</span>
        {StockAdjustReasons.map((known) => (
          <button
            key={known}
            type="button"
            className="k-btn sm"
            aria-pressed={reason === known}
            onClick={() => setReason(known)}
          >
            {known}
          </button>
        ))}
        <input
          className="k-input w-40 flex-1"
          aria-label="سبب آخر"
          placeholder="سبب آخر…"
          maxLength={200}
          value={StockAdjustReasons.includes(reason) ? '' : reason}
          onChange={(event) => setReason(event.target.value)}
        />
      </div>
      {adjust.says && (
        <p className="k-note" data-tone="warning" role="status">
          <span className="k-grow">{adjust.says}</span>
          <button type="button" className="k-link" onClick={onReread}>
            تحديث المخزون
          </button>
        </p>
      )}
      {adjust.reread && <OpenAdjustment {...adjust.reread} now={stockOf(adjust.reread.option)} />}
      <button
        type="button"
        className="k-btn justify-self-start"
        disabled={after < 0 || !reason.trim() || (has_colors && !option) || adjust.isPending || adjust.blocked}
        onClick={() => setAsks(true)}
      >
        تطبيق على المخزون
      </button>
      <ConfirmDialog
        open={asks}
        title="تأكيد تعديل المخزون"
        confirmLabel="تطبيق"
        message={`سيتم ${direction > 0 ? 'إضافة' : 'خصم'} ${formatNumber(quantity)} من «${product.name}${
          has_colors ? ` — ${chosen}` : ''
        }» (${reason}). المخزون: ${formatNumber(stock)} ← ${formatNumber(after)}. تُسجَّل كحركة مخزون في KESTAV.`}
        busy={adjust.isPending}
        onConfirm={() =>
          adjust.submit(() => ({
            change: direction * quantity,
            reason,
            option: has_colors ? chosen : undefined,
            stock,
          }))
        }
        onClose={() => setAsks(false)}
      />
    </div>
  )
}

/** Sales may have changed the stock, too: only its movements tell for certain what became of the last attempt. */
const OpenAdjustment = ({ change, option, stock, now }: StockAdjustment & { now: number }) => (
  <p className="k-note" data-tone="warning" role="status">
    {`لم يتأكد آخر تعديل: ${change > 0 ? 'إضافة' : 'خصم'} ${formatNumber(Math.abs(change))}${option ? ` («${option}»)` : ''}. كان المخزون ${formatNumber(stock)} وهو الآن ${formatNumber(now)}؛ راجع حركة المخزون قبل تكراره.`}
  </p>
)
