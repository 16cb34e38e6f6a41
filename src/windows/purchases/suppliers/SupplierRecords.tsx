import { HandCoins, PackageOpen, ReceiptText } from 'lucide-react'
import type { ReactNode } from 'react'
import type { SupplierPayment, SupplierPurchase, SupplierSale } from '../../../api/kestav/suppliers'
import { formatDateTime } from '../../../format'
import { OfflineStatusStore } from '../../../state/offlineStatus'
import type { Icon } from '../../../ui/icon'
import { Money } from '../../../ui/Money'
import { Sentence } from '../../../ui/Sentence'
import { StatusPill } from '../../../ui/StatusPill'
import type { Tone } from '../../../ui/tones'
import { SupplierEmptyBox } from './SupplierBoxes'
import { isReceived, isSettlement, paymentReference } from './supplierStatement'

type Document = Pick<SupplierSale, 'id' | 'invoice_no' | 'date' | 'grand_total' | 'products_label'>

type SupplierDocumentsListProps<Row extends Document> = {
  documents: readonly Row[]
  icon: Icon
  emptyText: string
  pill?: (row: Row) => ReactNode
  foot?: (row: Row) => ReactNode
}

function SupplierDocumentsList<Row extends Document>(props: SupplierDocumentsListProps<Row>) {
  const { documents, icon, emptyText, pill, foot } = props
  if (documents.length === 0) return <SupplierEmptyBox icon={icon} message={emptyText} />
  return (
    <ul className="flex flex-col gap-2">
      {documents.map((row) => (
        <li key={row.id} className="k-box">
          <div className="flex items-center gap-2">
            <b className="k-grow">{row.invoice_no}</b>
            {pill?.(row)}
          </div>
          <p className="k-soft">{row.products_label}</p>
          <div className="flex items-center justify-between">
            <small className="k-faint text-xs">{formatDateTime(row.date)}</small>
            <Money amount={row.grand_total} />
          </div>
          {foot?.(row)}
        </li>
      ))}
    </ul>
  )
}

function purchasePill({ status }: SupplierPurchase): { label: string; tone: Tone } {
  if (status === 'draft') return { label: 'مسودة', tone: 'neutral' }
  return status === 'cancelled' ? { label: 'ملغية', tone: 'danger' } : { label: 'مستلمة', tone: 'success' }
}

export const SupplierPurchases = ({ purchases }: { purchases: readonly SupplierPurchase[] }) => (
  <SupplierDocumentsList
    documents={purchases}
    icon={PackageOpen}
    emptyText="لا توجد فواتير شراء لهذا المورد"
    pill={(purchase) => <StatusPill {...purchasePill(purchase)} />}
    foot={(purchase) =>
      isReceived(purchase) && (
        <p className={purchase.remaining_total > 0 ? 'k-bad text-xs' : 'k-good text-xs'}>
          المتبقي على الفاتورة: <Money amount={purchase.remaining_total} />
        </p>
      )
    }
  />
)

export function SupplierPayments({ payments }: { payments: readonly SupplierPayment[] }) {
  if (payments.length === 0) return <SupplierEmptyBox icon={HandCoins} message="لا توجد دفعات مسجلة لهذا المورد" />
  return (
    <ul className="flex flex-col gap-2">
      {payments.map((payment) => (
        <li key={payment.id} className="k-box">
          <div className="flex items-center justify-between gap-2">
            <StatusPill
              {...(isSettlement(payment)
                ? { label: 'تسوية ببيع', tone: 'violet' }
                : { label: 'دفعة', tone: 'success' })}
            />
            <span className="k-good">
              <Money amount={payment.amount} />
            </span>
          </div>
          <small className="k-faint text-xs">
            {payment.date.slice(0, 10)} · {paymentReference(payment)}
          </small>
          {payment.note && (
            <p>
              <Sentence text={payment.note} />
            </p>
          )}
          {payment.invoice_labels.length > 0 && (
            <p className="k-soft text-xs">الفواتير: {payment.invoice_labels.join('، ')}</p>
          )}
        </li>
      ))}
    </ul>
  )
}

type SupplierSalesProps = { sales: readonly SupplierSale[]; online: boolean; onSell: () => void }

export function SupplierSales({ sales, online, onSell }: SupplierSalesProps) {
  const canStore = OfflineStatusStore((s) => s.status.available)
  return (
    <>
      <div className="flex items-center gap-2">
        <div className="k-grow">
          <b>فواتير البيع للمورد</b>
          <small className="k-faint block text-xs">تُخصم قيمة البيع من حساب المورد</small>
        </div>
        <button type="button" className="k-btn" disabled={!online && !canStore} onClick={onSell}>
          بيع للمورد
        </button>
      </div>
      <SupplierDocumentsList documents={sales} icon={ReceiptText} emptyText="لا توجد مبيعات لهذا المورد" />
    </>
  )
}
