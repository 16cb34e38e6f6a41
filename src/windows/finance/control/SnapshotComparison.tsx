import { type ControlComparison, financialControl } from '../../../api/kestav/financialControl'
import { NO_DRAFT } from '../../../marks'
import { DetailRow } from '../../../ui/DetailRow'
import { FigureInput } from '../../../ui/fields/FigureInput'
import { formatAmount } from '../../../ui/formatMoney'
import { useRead } from '../../../ui/lists/useRead'
import { Sentence } from '../../../ui/Sentence'
import { FailureNote } from '../../../ui/writes/FailureNote'
import { PartLoading } from '../DrawerRead'
import { printing } from '../printing'
import { wholeNumberOf } from '../wholeNumber'

const ROWS: [keyof ControlComparison, string][] = [
  ['net_assets_change', 'تغير صافي الأصول'],
  ['capital', 'رأس المال المضاف'],
  ['owner_drawings', 'سحوبات المالك'],
  ['opening_adjustments', 'تسويات افتتاحية'],
  ['other_equity', 'حركات حقوق ملكية أخرى'],
  ['derived_profit', 'الربح من تغير المركز'],
  ['accounting_profit', 'الربح من القيود'],
  ['difference', 'فرق المطابقة'],
]

type SnapshotEnds = { from: string; to: string }
export type SnapshotPair = { start: number; end: number }

type SnapshotComparisonProps = {
  /** Numbers of snapshots, as typed. */
  ends: SnapshotEnds
  onEnds: (ends: SnapshotEnds) => void
  /** The snapshots that are compared. */
  pair: SnapshotPair | null
  onPair: (pair: SnapshotPair) => void
  online: boolean
  canPrint: boolean
}

/** Sets the change between two snapshots against the profit that was booked meanwhile. */
export function SnapshotComparison({ ends, onEnds, pair, onPair, online, canPrint }: SnapshotComparisonProps) {
  const read = useRead({
    queryKey: ['finance', 'control', 'comparison', pair],
    queryFn: () => financialControl.compare(pair?.start ?? 0, pair?.end ?? 0),
    enabled: online && pair !== null,
    placeholderData: undefined,
  })
  const [start, end] = [wholeNumberOf(ends.from) ?? 0, wholeNumberOf(ends.to) ?? 0]
  /** Another press on the same two reads them again. */
  function compare() {
    if (pair?.start === start && pair.end === end) void read.refetch()
    else onPair({ start, end })
  }
  const field = (name: keyof SnapshotEnds, label: string) => (
    <FigureInput
      className="h-9 w-28"
      aria-label={label}
      placeholder={label}
      value={ends[name]}
      onChange={(number) => onEnds({ ...ends, [name]: number })}
    />
  )
  return (
    <>
      <div className="k-toolbar" {...NO_DRAFT}>
        {field('from', 'من معاينة')}
        {field('to', 'إلى معاينة')}
        <button type="button" className="k-btn" disabled={!online || start <= 0 || end <= start} onClick={compare}>
          مطابقة المعاينتين
        </button>
      </div>
      <FailureNote error={read.error} missing="المطابقة" className="flex-none" />
      <PartLoading read={read}>جارٍ حساب المطابقة…</PartLoading>
      {read.data && (
        <Comparison
          key={`${read.data.start.id} ${read.data.end.id}`}
          comparison={read.data}
          print={canPrint ? { disabled: !online } : null}
        />
      )}
    </>
  )
}

type ComparisonProps = { comparison: ControlComparison; print: { disabled: boolean } | null }

const Comparison = ({ comparison, print }: ComparisonProps) => {
  const { start, end, matched, note, coverage_issues } = comparison
  return (
    <details className="k-panel max-h-[60%] flex-none overflow-auto px-4 py-2" open>
      <summary className={matched ? 'k-good cursor-pointer' : 'k-warn cursor-pointer'}>
        {matched ? 'مطابقة موثقة' : 'توجد فروقات أو حدود قياس تحتاج مراجعة'} · {start.name} ← {end.name}
      </summary>
      <div className="grid grid-cols-2 gap-x-8">
        {ROWS.map(([key, label]) => (
          <DetailRow key={key} label={label} value={<Sentence text={formatAmount(comparison[key] as number)} />} />
        ))}
      </div>
      <div className="k-toolbar flex-wrap py-2">
        <span className="k-soft text-xs">{note}</span>
        {coverage_issues.length > 0 && (
          <span className="k-warn text-xs">
            المصادر غير المكتملة أو غير المطابقة: {coverage_issues.length}. راجع تفاصيل المعاينتين.
          </span>
        )}
        {print && (
          <button
            type="button"
            className="k-btn sm ms-auto"
            disabled={print.disabled}
            onClick={() => printing(financialControl.printComparison(start.id, end.id))}
          >
            طباعة المطابقة
          </button>
        )}
      </div>
    </details>
  )
}
