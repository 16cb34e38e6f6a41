import type { ManifestRow } from '../../../api/kestav/shipping'
import { ModalDialog } from '../../../ui/dialogs/ModalDialog'
import { formatAmount } from '../../../ui/formatMoney'
import { Sentence } from '../../../ui/Sentence'
import { DetailTerm } from '../figures'

type OrderFactsDialogProps = { order: ManifestRow | undefined; executed: boolean; onClose: () => void }

export const OrderFactsDialog = ({ order, executed, onClose }: OrderFactsDialogProps) => (
  <ModalDialog
    open={order !== undefined}
    title={`الطلب #${order?.id}`}
    onClose={onClose}
    footer={
      <>
        <button type="button" className="k-btn" onClick={onClose}>
          تراجع
        </button>
        <button type="button" className="k-btn primary" onClick={onClose} data-autofocus>
          إغلاق
        </button>
      </>
    }
  >
    <dl className="manifest-facts">
      {order &&
        facts(order, executed).map(([label, value]) => (
          <DetailTerm key={label} label={label} value={<Sentence text={value} />} />
        ))}
    </dl>
  </ModalDialog>
)

const facts = (order: ManifestRow, executed: boolean): [string, string][] => [
  ['العميل', order.customer_name],
  ['الهاتف', order.customer_phone || '—'],
  ['المدينة', order.customer_city || '—'],
  ['العنوان', order.customer_address || '—'],
  ['الإجمالي', formatAmount(order.total)],
  [executed ? 'المدفوع قبل التسوية' : 'المدفوع', formatAmount(order.paid_amount)],
  [executed ? 'المستحق وقت التسوية' : 'الباقي للتحصيل', formatAmount(order.remaining)],
  ...(executed ? [['المحصّل بهذا الكشف', formatAmount(order.allocated ?? 0)] as [string, string]] : []),
  ['أجرة النقل', formatAmount(order.fee)],
  ['حالة الطلب', order.status],
  ['حالة الدفع', order.payment_status || '—'],
  ['البوليصة', order.waybills.join('، ') || '—'],
  ['شركة النقل', order.shipping_company || '—'],
  ['المندوب', order.delivery_agent || '—'],
]
