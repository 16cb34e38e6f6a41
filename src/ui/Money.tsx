import type { ExactAmount } from '../api/kestav/schemas'
import { AnimatedNumber } from './AnimatedNumber'
import { joinClasses } from './classes'
import { formatExact, formatWhole } from './formatMoney'

type MoneyProps = {
  /** An amount that came as text is always shown to its last digit. */
  amount: number | ExactAmount | null | undefined
  /** As the server gave it, where `formatAmount` is the text; otherwise in whole dinars, as `formatMoney` writes it. */
  exact?: boolean
  /** Counts from the amount shown before to a new one, in whole dinars. */
  counting?: boolean
  /** Stands for an amount that isn't known. */
  none?: string
  className?: string
}

/** An amount with a strong figure and a faint unit. Only the figure reads from left to right. */
export const Money = ({ amount, exact = false, counting = false, none = '—', className }: MoneyProps) =>
  amount === null || amount === undefined ? (
    <span className="k-faint">{none}</span>
  ) : (
    <span className={joinClasses('k-money', className)}>
      <bdi dir="ltr">
        {typeof amount === 'string' || exact ? (
          formatExact(amount)
        ) : counting ? (
          <AnimatedNumber value={amount} />
        ) : (
          formatWhole(amount)
        )}
      </bdi>{' '}
      <small>د.ع</small>
    </span>
  )
