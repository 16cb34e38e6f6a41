import { formatWhole } from './formatMoney'

/** The text of `formatMoney` with a strong figure and a faint unit. */
export const Money = ({ amount }: { amount: number }) => (
  <span className="k-money">
    {formatWhole(amount)} <small>د.ع</small>
  </span>
)
