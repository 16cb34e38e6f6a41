import type { ExactAmount } from '../../../api/kestav/schemas'

const grouped = new Intl.NumberFormat('en-US')

/** The server sends large costs as digits: as a number they would lose their last ones. */
const groupDigits = (amount: ExactAmount): string => grouped.format(BigInt(amount))

type StockMoneyProps = {
  amount: ExactAmount | null | undefined
  /** Stands for a cost that nobody knows. */
  none?: string
}

/** A cost to the last dinar. */
export const StockMoney = ({ amount, none = '—' }: StockMoneyProps) =>
  amount === null || amount === undefined ? (
    none
  ) : (
    <span className="k-money">
      <bdi dir="ltr">{groupDigits(amount)}</bdi> <small>د.ع</small>
    </span>
  )
