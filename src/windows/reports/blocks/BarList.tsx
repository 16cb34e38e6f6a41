import type { BreakdownRow } from '../../../api/kestav/reports'
import { formatNumber } from '../../../format'
import { Money } from '../../../ui/Money'

type BarListProps = { rows: readonly BreakdownRow[]; emptyText?: string }

/** Amounts under their names, with bars to compare them by. */
export function BarList({ rows, emptyText = 'لا توجد بيانات' }: BarListProps) {
  if (rows.length === 0) return <p className="report-none">{emptyText}</p>
  const most = rows.reduce((most, row) => Math.max(most, row.amount), 1)
  return (
    <ul className="report-bars">
      {rows.map(({ key, label, count, amount }) => (
        <li key={key || label}>
          <span className="k-cut" title={label}>
            {label}
          </span>
          <span className="k-faint">{formatNumber(count)}</span>
          <Money exact amount={amount} />
          <span className="meter">
            <i style={{ width: `${(Math.max(0, amount) / most) * 100}%` }} />
          </span>
        </li>
      ))}
    </ul>
  )
}
