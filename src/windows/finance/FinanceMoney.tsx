import { formatNumber } from '../../format'

type FinanceMoneyProps = {
  amount: number | null
  /** Stands for an amount that isn't known. */
  none?: string
}

/** The text of `formatFinanceMoney` with a strong figure and a faint unit. */
export const FinanceMoney = ({ amount, none = '—' }: FinanceMoneyProps) =>
  amount === null ? (
    <span className="k-faint">{none}</span>
  ) : (
    <span className="k-money">
      <bdi dir="ltr">{formatNumber(amount)}</bdi> <small>د.ع</small>
    </span>
  )
