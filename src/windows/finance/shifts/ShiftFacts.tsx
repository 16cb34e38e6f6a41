import { Calculator, TrendingDown, TrendingUp } from 'lucide-react'
import type { CashShift } from '../../../api/kestav/cashShifts'
import { formatDateTime, formatNumber } from '../../../format'
import { DetailRow } from '../../../ui/DetailRow'
import { Money } from '../../../ui/Money'
import { StatCard } from '../../../ui/StatCard'
import { shiftNumber } from './shiftNumber'

type ShiftFactsProps = {
  shift: CashShift
  /** What the form holds as counted, to show the difference while it is typed. */
  counted: number | null
}

export function ShiftFacts({ shift, counted }: ShiftFactsProps) {
  const { preview, ledger, opening_ledger } = shift
  const difference = counted !== null && preview ? counted - preview.expected : shift.variance
  const movement = preview?.net_movement ?? (ledger === null ? null : ledger - opening_ledger)
  const money = (label: string, amount: number | null) => (
    <DetailRow label={label} value={<Money exact amount={amount} />} />
  )
  return (
    <>
      <DetailRow label="رقم الوردية" value={<span className="k-ltr">{shiftNumber(shift)}</span>} />
      <DetailRow label="الصندوق" value={shift.account_name} />
      <DetailRow label="الوردية" value={shift.name} />
      <DetailRow label="فتحها" value={shift.opened_by} />
      <DetailRow label="وقت الافتتاح" value={formatDateTime(shift.opened_at)} />
      {money('الافتتاح المحاسبي', opening_ledger)}
      {money('الافتتاح الفعلي', shift.opening_actual)}
      {money('فرق الافتتاح', shift.opening_variance)}
      <DetailRow label="سبب فرق الافتتاح" value={shift.opening_reason || '—'} />
      <div className="my-3 grid gap-2">
        <StatCard
          label="الإقفال المتوقع"
          value={formatNumber(preview?.expected ?? shift.expected ?? 0)}
          unit="د.ع"
          icon={Calculator}
          tone="azure"
        />
        <StatCard
          label="فرق الإقفال"
          value={difference === null ? '—' : formatNumber(difference)}
          unit={difference === null ? undefined : 'د.ع'}
          icon={(difference ?? 0) < 0 ? TrendingDown : TrendingUp}
          tone={difference ? 'warning' : 'success'}
        />
      </div>
      {money('صافي حركة الصندوق منذ الافتتاح', movement)}
      {shift.status === 'closed' && (
        <>
          {money('الإقفال الفعلي', shift.actual)}
          <DetailRow label="سبب الفرق" value={shift.reason || (shift.variance ? '—' : 'مطابق')} />
          <DetailRow label="أغلقها" value={shift.closed_by || '—'} />
          <p className="k-soft py-2 text-xs">
            سجل الإقفال محفوظ. الفروقات تحتاج مراجعة وسنداً مستقلاً إذا اعتُمدت تسويتها.
          </p>
        </>
      )}
      {shift.ledger_changed_since_close && (
        <p className="k-note" data-tone="warning">
          تغيّرت مصادر الصندوق بعد الإقفال. الأرقام أعلاه تخص لحظة الإقفال المحفوظة.
        </p>
      )}
    </>
  )
}
