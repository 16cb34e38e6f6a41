import { formatNumber } from '../../../format'
import { joinClasses } from '../../../ui/classes'

/** An amount as the server gave it, not rounded. */
export const MoneyText = ({ value, className }: { value: number | null | undefined; className?: string }) =>
  value === null || value === undefined ? (
    <span className="k-faint">—</span>
  ) : (
    <span className={joinClasses('k-money', className)}>
      <bdi dir="ltr">{formatNumber(value)}</bdi> <small>د.ع</small>
    </span>
  )
