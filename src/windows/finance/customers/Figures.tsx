import { joinClasses } from '../../../ui/classes'
import { formatExact, formatWhole } from '../../../ui/formatMoney'

type Figure = { label: string; amount: number; warning?: boolean }

type FiguresProps = {
  figures: Figure[]
  /** As the server gave them, like the list beside them. */
  exact?: boolean
  className?: string
}

/** Amounts side by side on one sheet. */
export const Figures = ({ figures, exact = false, className }: FiguresProps) => (
  <div className={joinClasses('k-panel k-strip flex-none', className)}>
    {figures.map(({ label, amount, warning }) => (
      <div key={label} className="k-fig">
        <span className="t">{label}</span>
        <span className={joinClasses('v', warning && 't-warning')}>
          <bdi dir="ltr">{exact ? formatExact(amount) : formatWhole(amount)}</bdi> <small>د.ع</small>
        </span>
      </div>
    ))}
  </div>
)
