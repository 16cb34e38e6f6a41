import { CalendarClock, FileCheck2, HandCoins, ReceiptText } from 'lucide-react'
import type { SupplierDetails } from '../../../api/kestav/suppliers'
import { formatNumber } from '../../../format'
import { DetailRow } from '../../../ui/DetailRow'
import type { Icon } from '../../../ui/icon'
import type { Tone } from '../../../ui/tones'
import { SupplierSectionBox } from './SupplierBoxes'

export function SupplierOverview({ account: { supplier, sales } }: { account: SupplierDetails }) {
  return (
    <>
      <SupplierSectionBox title="معلومات المورد">
        <DetailRow label="اسم المورد" value={supplier.name} />
        <DetailRow label="الهاتف" value={<span className="k-ltr">{supplier.phone || '—'}</span>} />
        <DetailRow label="هاتف إضافي" value={<span className="k-ltr">{supplier.phone2 || '—'}</span>} />
        <DetailRow label="العنوان" value={supplier.address || '—'} />
        <DetailRow label="تاريخ الإضافة" value={supplier.created_at.slice(0, 10) || '—'} />
        {supplier.member_count > 1 && <DetailRow label="سجلات الفروع" value={formatNumber(supplier.member_count)} />}
      </SupplierSectionBox>
      <SupplierSectionBox title="إحصائيات سريعة">
        <div className="grid grid-cols-2 gap-2">
          <SupplierStatCard
            icon={FileCheck2}
            tone="success"
            label="فواتير الشراء المستلمة"
            value={formatNumber(supplier.purchase_count)}
          />
          <SupplierStatCard
            icon={HandCoins}
            tone="violet"
            label="الدفعات والتسويات"
            value={formatNumber(supplier.payment_count)}
          />
          <SupplierStatCard
            icon={ReceiptText}
            tone="azure"
            label="فواتير البيع للمورد"
            value={formatNumber(sales.length)}
          />
          <SupplierStatCard
            icon={CalendarClock}
            tone="warning"
            label="آخر تعامل"
            value={supplier.last_transaction || '—'}
          />
        </div>
      </SupplierSectionBox>
    </>
  )
}

type SupplierStatCardProps = { icon: Icon; tone: Tone; label: string; value: string }

const SupplierStatCard = ({ icon: CardIcon, tone, label, value }: SupplierStatCardProps) => (
  <div className="flex items-center gap-2.5 rounded-md bg-surface p-2.5 shadow-rest" data-tone={tone}>
    <CardIcon className="i text-[var(--tone)]" />
    <span className="k-grow">
      <small className="k-soft block text-xs">{label}</small>
      <b>{value}</b>
    </span>
  </div>
)
