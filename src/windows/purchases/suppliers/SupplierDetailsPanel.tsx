import { Pencil, Plus, Printer, Wallet, X } from 'lucide-react'
import { useRef, useState } from 'react'
import { type Supplier, type SupplierDetails, suppliers } from '../../../api/kestav/suppliers'
import { formatNumber } from '../../../format'
import { useTimeFormat } from '../../../state/timeFormat'
import { toast } from '../../../state/toasts'
import { useReturnFocus } from '../../../ui/dialogs/returnFocus'
import { IconButton } from '../../../ui/IconButton'
import { StatusPill } from '../../../ui/StatusPill'
import { TabStrip } from '../../../ui/TabStrip'
import { FailureNote } from '../../../ui/writes/FailureNote'
import { failureMessage } from '../../../ui/writes/failures'
import { SupplierOverview } from './SupplierOverview'
import { SupplierPayments, SupplierPurchases, SupplierSales } from './SupplierRecords'
import { SupplierStatement } from './SupplierStatement'
import { balanceWords } from './supplierBalance'

type SupplierDetailsPanelProps = {
  /** Absent while it loads, and after a failure. */
  account: SupplierDetails | undefined
  loading: boolean
  failure: Error | null
  online: boolean
  /** The user may write purchase invoices. */
  canPurchase: boolean
  onClose: () => void
  onEdit: (supplier: Supplier) => void
  onPay: () => void
  onPurchase: (supplier: Supplier) => void
  onSell: () => void
}

const SupplierDetailsTabs = [
  { id: 'overview', label: 'نظرة عامة' },
  { id: 'statement', label: 'كشف الحساب' },
  { id: 'purchases', label: 'المشتريات' },
  { id: 'payments', label: 'الدفعات' },
  { id: 'sales', label: 'المبيعات للمورد' },
] as const
type TabId = (typeof SupplierDetailsTabs)[number]['id']

/** One supplier's account beside the list. */
export function SupplierDetailsPanel(props: SupplierDetailsPanelProps) {
  const { account, loading, failure, online, onClose, onEdit } = props
  const isReady = account !== undefined && online
  const panel = useRef<HTMLElement>(null)
  useReturnFocus(panel)
  return (
    <section ref={panel} className="k-side-panel supplier-panel k-panel" aria-label="تفاصيل المورد">
      <header>
        <button
          type="button"
          className="k-btn sm"
          disabled={!isReady}
          onClick={() => account && onEdit(account.supplier)}
        >
          <Pencil className="i" />
          تعديل
        </button>
        <IconButton
          label="طباعة كشف الحساب"
          size="small"
          disabled={!isReady}
          onClick={() => account && printStatement(account.supplier.id)}
        >
          <Printer className="i s" />
        </IconButton>
        <IconButton label="إغلاق التفاصيل" size="small" className="ms-auto" onClick={onClose}>
          <X className="i s" />
        </IconButton>
      </header>
      <div className="body">
        <FailureNote error={failure} />
        {account ? (
          <Account {...props} account={account} />
        ) : (
          loading && (
            <p className="k-soft py-6 text-center" role="status">
              جارٍ تحميل حساب المورد…
            </p>
          )
        )}
      </div>
      <footer className="k-faint">جميع المبالغ بالدينار العراقي</footer>
    </section>
  )
}

export const printStatement = (id: number) =>
  void suppliers.printStatement(id).catch((error: unknown) => toast.error(failureMessage(error)))

type AccountProps = SupplierDetailsPanelProps & { account: SupplierDetails }

function Account({ account, online, canPurchase, onPay, onPurchase, onSell }: AccountProps) {
  const [tab, setTab] = useState<TabId>('overview')
  // The dates are drawn anew with it.
  useTimeFormat()
  const { supplier } = account
  const { remaining } = supplier
  const { pill } = balanceWords(remaining)
  return (
    <>
      <div className="flex items-start gap-3">
        <div className="k-grow">
          <h2 className="text-lg font-bold">{supplier.name}</h2>
          <p className="k-soft text-xs">{supplier.address || 'مورد مسجل في KESTAV'}</p>
          {supplier.phone && (
            <p className="k-soft text-xs">
              <span className="k-ltr">{supplier.phone}</span>
            </p>
          )}
        </div>
        <StatusPill {...pill} />
      </div>
      <div className="flex gap-2">
        <button
          type="button"
          className="k-btn k-grow"
          disabled={!online || !canPurchase}
          onClick={() => onPurchase(supplier)}
        >
          <Plus className="i" />
          إضافة فاتورة شراء
        </button>
        <button type="button" className="k-btn k-grow" disabled={!online || remaining <= 0} onClick={onPay}>
          <Wallet className="i" />
          تسجيل دفعة
        </button>
      </div>
      <div className="figures">
        <SupplierFigure label="إجمالي المشتريات" value={supplier.total_purchases} />
        <SupplierFigure label="المسدد والتسويات" value={supplier.total_paid} />
        {remaining < 0 ? (
          <SupplierFigure label="رصيد لنا" value={-remaining} className="k-good" />
        ) : (
          <SupplierFigure label="المستحق حالياً" value={remaining} className="k-warn" />
        )}
      </div>
      <div className="tabs">
        <TabStrip label="تفاصيل حساب المورد" tabs={SupplierDetailsTabs} value={tab} onChange={setTab} />
      </div>
      <div
        role="tabpanel"
        aria-label={SupplierDetailsTabs.find(({ id }) => id === tab)?.label}
        className="flex flex-col gap-3"
      >
        {tab === 'overview' && <SupplierOverview account={account} />}
        {tab === 'statement' && <SupplierStatement account={account} />}
        {tab === 'purchases' && <SupplierPurchases purchases={account.purchases} />}
        {tab === 'payments' && <SupplierPayments payments={account.payments} />}
        {tab === 'sales' && <SupplierSales sales={account.sales} online={online} onSell={onSell} />}
      </div>
    </>
  )
}

const SupplierFigure = ({ label, value, className }: { label: string; value: number; className?: string }) => (
  <div>
    <small>{label}</small>
    <b className={className}>{formatNumber(value)}</b>
  </div>
)
