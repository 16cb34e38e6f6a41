import { formatWhole } from './formatMoney'

/** The text of `formatMoney` with a strong figure and a faint unit. */
export const Money = ({ amount }: { amount: number }) => (
  <span className="k-money">
    <bdi dir="ltr">{formatWhole(amount)}</bdi> <small>د.ع</small>
  </span>
)
