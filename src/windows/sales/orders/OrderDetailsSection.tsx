import type { ReactNode } from 'react'
import type { OrderDetails, OrderItem, ReturnSummary } from '../../../api/kestav/orders'
import { formatNumber } from '../../../format'
import { DetailRow } from '../../../ui/DetailRow'
import { FailedState } from '../../../ui/FailedState'
import { FeatureExplainer } from '../../../ui/FeatureExplainer'
import { formatMoney } from '../../../ui/formatMoney'
import { Money } from '../../../ui/Money'
import { PillButton } from '../../../ui/PillButton'
import { Sentence } from '../../../ui/Sentence'
import { StatusPill } from '../../../ui/StatusPill'
import type { OnOrderAction } from './orderActions'
import { isReturnedWord, orderStatusDisplay } from './orderStatus'

type Order = OrderDetails['order']

type OrderDetailsSectionProps = {
  /** Absent until loaded. */
  details: OrderDetails | undefined
  error: string | null
  onRetry: () => void
  due: number
  /** The delivery agent's name, which only the list knows. */
  agent: string | null
  canAssign: boolean
  onAction: OnOrderAction
}

export function OrderDetailsSection({ details, error, onRetry, ...section }: OrderDetailsSectionProps) {
  if (!details) return error ? <FailedState message={error} onRetry={onRetry} /> : <Loading />
  const { order, items } = details
  return (
    <>
      <div className="k-toolbar mt-3">
        <StatusPill {...orderStatusDisplay(order.status)} />
        <PaymentWord word={order.payment} />
      </div>
      <Customer order={order} />
      <Shipping order={order} {...section} />
      <Items items={items} settlement={order.return_summary} />
      <Totals order={order} due={section.due} />
      {order.note && (
        <Section title="ملاحظات">
          <p className="py-1 select-text whitespace-pre-wrap">
            <Sentence text={order.note} />
          </p>
        </Section>
      )}
    </>
  )
}

const Loading = () => (
  <div aria-busy="true" className="grid gap-4 pt-5">
    {[90, 81, 72, 63, 54, 45].map((width) => (
      <span key={width} className="k-bar" style={{ width: `${width}%` }} />
    ))}
  </div>
)

const Section = ({ title, children }: { title?: ReactNode; children: ReactNode }) => (
  <section className="k-section">
    {title && <h3>{title}</h3>}
    {children}
  </section>
)

const PAYMENT_LOOKS: Partial<Record<string, string>> = { مسدد: 'k-good', جزئي: 'k-warn' }

const PaymentWord = ({ word }: { word: string | null }) =>
  word && <span className={PAYMENT_LOOKS[word.trim()] ?? 'k-soft'}>{word}</span>

const Customer = ({ order }: { order: Order }) => (
  <Section title="العميل">
    <DetailRow label="الاسم" value={order.customer || '—'} />
    <DetailRow label="الهاتف" value={<span className="k-ltr select-text">{order.phone || '—'}</span>} />
    <DetailRow label="المحافظة" value={order.city || '—'} />
    <DetailRow label="العنوان" value={order.address || '—'} />
    {!!order.returned_count && (
      <DetailRow label="طلبات راجعة سابقاً" value={<span className="k-bad">{order.returned_count}</span>} />
    )}
  </Section>
)

type ShippingProps = Pick<OrderDetailsSectionProps, 'agent' | 'canAssign' | 'onAction'> & { order: Order }

function Shipping({ order, agent, canAssign, onAction }: ShippingProps) {
  const mayAssign = canAssign && !order.return_summary
  return (
    <Section title="الشحن">
      <DetailRow
        label="المندوب"
        value={
          <>
            {agent || <span className="k-faint">غير معيّن</span>}
            {mayAssign && <PillButton label={agent ? 'تغيير' : 'تعيين'} onClick={() => onAction('agent', order.id)} />}
          </>
        }
      />
      <DetailRow
        label="شركة النقل"
        value={
          <>
            {order.shipping_company || '—'}
            {mayAssign && (
              <PillButton
                label={order.shipping_company ? 'تغيير' : 'تعيين'}
                onClick={() => onAction('shipping', order.id)}
              />
            )}
          </>
        }
      />
      <div className="k-toolbar k-faint pt-2 text-xs">
        رقم وصل / بوليصة شركة النقل
        <FeatureExplainer
          label="شرح وصل شركة النقل"
          text="هذا رقم الوصل المطبوع من شركة النقل، وليس رقم فاتورة KESTAV. يمكن إدخال وصل واحد للطلب أو وصل لكل قطعة، ويظهر في البحث والطباعة والسجل. حفظه لطلب تم الطلب أو معبأ ينقله إلى جاري الشحن وفق قواعد المخزون."
        />
      </div>
      <DetailRow
        label="الرقم"
        value={
          <>
            <span className="k-ltr select-text wrap-anywhere">{order.shipping_barcode || '—'}</span>
            {mayAssign && takesWaybill(order) && (
              <PillButton
                label={order.shipping_barcode ? 'تعديل وصل شركة النقل' : 'إضافة وصل شركة النقل'}
                onClick={() => onAction('receipt', order.id)}
              />
            )}
          </>
        }
      />
      <DetailRow label="الموظف" value={order.employee || '—'} />
      {order.branch_name && <DetailRow label="الفرع" value={order.branch_name} />}
    </Section>
  )
}

const takesWaybill = ({ is_stock_locked, status, payment }: Order) =>
  !is_stock_locked && !isReturnedWord(status) && status?.trim() !== 'ملغي' && !isReturnedWord(payment)

function Items({ items, settlement }: { items: OrderItem[]; settlement: ReturnSummary | null | undefined }) {
  return (
    <>
      {settlement && <Settlement settlement={settlement} />}
      <Section title={settlement ? 'بنود أصل البيع' : 'المنتجات'}>
        {items.map((item) => (
          <DetailRow
            key={item.id}
            label={
              <>
                <span className="block whitespace-normal text-ink">
                  {item.name}
                  {item.variant_color && <span className="k-faint"> · {item.variant_color}</span>}
                </span>
                {settlement && (
                  <small className="k-faint text-2xs block">
                    راجع: {formatNumber(item.returned_qty ?? 0)} · المتبقي:{' '}
                    {formatNumber(item.remaining_qty ?? item.qty)}
                  </small>
                )}
              </>
            }
            value={
              <>
                <span className="k-soft k-ltr">×{formatNumber(item.qty)}</span>
                <Money amount={item.total ?? 0} />
              </>
            }
          />
        ))}
      </Section>
    </>
  )
}

const Settlement = ({ settlement }: { settlement: ReturnSummary }) => (
  <section aria-label="تسوية المرتجعات" className="k-note mt-3.5 block" data-tone="warning">
    <h3 className="font-semibold">تسوية المرتجعات</h3>
    <DetailRow label="أصل البيع" value={<Money amount={settlement.original_total} />} />
    <DetailRow label="المرتجع" value={<Money amount={settlement.credit} />} />
    <DetailRow label="صافي البيع" value={<Money amount={settlement.net_total} />} />
    <p className="text-xs">
      <Sentence text={`المستندات: ${settlement.document_ids.map((id) => `#${id}`).join('، ')}`} />
    </p>
    {settlement.undated_collection_amount !== undefined && (
      <p className="text-xs">
        تحصيل قديم غير مؤرخ: {formatMoney(settlement.undated_collection_amount)}. لم يُسجّل كقبض جديد.
      </p>
    )}
  </section>
)

function Totals({ order, due }: { order: Order; due: number }) {
  const total = order.total ?? 0
  // Nothing is due on an order that came back; what its customer had paid is another matter.
  const isOver = isReturnedWord(order.payment) || order.payment?.trim() === 'ملغي'
  return (
    <Section>
      {!!order.discount_amount && <DetailRow label="الخصم" value={<Money amount={order.discount_amount} />} />}
      <DetailRow label="المسدد" value={<Money amount={isOver ? (order.paid_amount ?? 0) : total - due} />} />
      {due > 0 && (
        <DetailRow
          label="المتبقي"
          value={
            <span className="k-warn">
              <Money amount={due} />
            </span>
          }
        />
      )}
      <DetailRow
        label={<b className="text-ink">الإجمالي</b>}
        value={
          <span className="text-lg">
            <Money amount={total} />
          </span>
        }
      />
    </Section>
  )
}
