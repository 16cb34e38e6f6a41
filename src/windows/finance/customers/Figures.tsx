import { joinClasses } from '../../../ui/classes'
import { formatWhole } from '../../../ui/formatMoney'

type Figure = { label: string; amount: number; warning?: boolean }

/** Amounts side by side on one sheet. */
export const Figures = ({ figures, className }: { figures: Figure[]; className?: string }) => (
  <div className={joinClasses('k-panel k-strip flex-none', className)}>
    {figures.map(({ label, amount, warning }) => (
      <div key={label} className="k-fig">
        <span className="t">{label}</span>
        <span className={joinClasses('v', warning && 't-warning')}>
          <span className="k-ltr">{formatWhole(amount)}</span> <small>د.ع</small>
        </span>
      </div>
    ))}
  </div>
)
