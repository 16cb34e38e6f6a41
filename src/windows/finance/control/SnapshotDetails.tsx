import { financialControl } from '../../../api/kestav/financialControl'
import { DetailRow } from '../../../ui/DetailRow'
import { DetailsDrawer } from '../../../ui/dialogs/DetailsDrawer'
import { formatAmount } from '../../../ui/formatMoney'
import { useRead } from '../../../ui/lists/useRead'
import { Money } from '../../../ui/Money'
import { Sentence } from '../../../ui/Sentence'
import { DrawerRead } from '../DrawerRead'
import { printing } from '../printing'
import { snapshotNumber } from './snapshotNumber'

type SnapshotDetailsProps = {
  id: number
  online: boolean
  canPrint: boolean
  /** The snapshot becomes the start or the end of a comparison. */
  onEnd: (end: 'from' | 'to') => void
  onClose: () => void
}

export function SnapshotDetails({ id, online, canPrint, onEnd, onClose }: SnapshotDetailsProps) {
  const read = useRead({
    queryKey: ['finance', 'control', 'snapshot', id],
    queryFn: () => financialControl.details(id),
    enabled: online,
    placeholderData: undefined,
  })
  const snapshot = read.data
  return (
    <DetailsDrawer
      open
      title="تفاصيل معاينة المركز المالي"
      onClose={onClose}
      footer={
        <>
          <button type="button" className="k-btn" onClick={() => onEnd('from')}>
            بداية المقارنة
          </button>
          <button type="button" className="k-btn" onClick={() => onEnd('to')}>
            نهاية المقارنة
          </button>
          {canPrint && snapshot && (
            <button
              type="button"
              className="k-btn ms-auto"
              disabled={!online}
              onClick={() => printing(financialControl.printSnapshot(id))}
            >
              طباعة المعاينة
            </button>
          )}
        </>
      }
    >
      {snapshot ? (
        <>
          <DetailRow label="الرقم" value={<span className="k-ltr">{snapshotNumber(snapshot)}</span>} />
          <DetailRow label="المعاينة" value={snapshot.name} />
          <DetailRow label="سجلها" value={snapshot.created_by} />
          <DetailRow label="السبب" value={snapshot.reason} />
          <DetailRow label="صافي الأصول بعد قياس السيولة" value={<Money exact amount={snapshot.net_assets} />} />
          {snapshot.data.treasury_counts.map((count) => (
            <section key={count.id} className="k-box mt-3" aria-label={count.name}>
              <b>{count.name}</b>
              <DetailRow label="المسجل" value={<Money exact amount={count.registered} />} />
              <DetailRow label="المعدود / الكشف" value={<Money exact amount={count.actual} />} />
              <DetailRow label="الفرق" value={<Money exact amount={count.difference} />} />
              <p className="k-soft pt-1 text-xs select-text">
                <Sentence text={count.evidence} />
              </p>
            </section>
          ))}
          {snapshot.data.coverage_issues.map(({ key, message, amount }) => (
            <p key={key} className="k-warn py-1">
              <Sentence text={`${message} · ${formatAmount(amount)}`} />
            </p>
          ))}
        </>
      ) : (
        <DrawerRead read={read} loading="جارٍ تحميل التفاصيل…" />
      )}
    </DetailsDrawer>
  )
}
