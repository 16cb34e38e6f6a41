import type { ExactAmount } from '../api/kestav/schemas'
import { joinClasses } from './classes'
import { formatExact, formatWhole } from './formatMoney'

type MoneyProps = {
  /** An amount that came as text is always shown to its last digit. */
  amount: number | ExactAmount | null | undefined
  /** As the server gave it, where `formatAmount` is the text; otherwise in whole dinars, as `formatMoney` writes it. */
  exact?: boolean
  /** Stands for an amount that isn't known. */
  none?: string
  className?: string
}

/** An amount with a strong figure and a faint unit. Only the figure reads from left to right. */
export const Money = ({ amount, exact = false, none = '—', className }: MoneyProps) =>
  amount === null || amount === undefined ? (
    <span className="k-faint">{none}</span>
  ) : (
    <span className={joinClasses('k-money', className)}>
      <bdi dir="ltr">{exact || typeof amount === 'string' ? formatExact(amount) : formatWhole(amount)}</bdi>{' '}
      <small>د.ع</small>
    </span>
  )
