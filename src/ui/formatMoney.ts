import type { ExactAmount } from '../api/kestav/schemas'
import { formatNumber } from '../format'

/** Whole dinars, halves upward: "1,235 د.ع". For prices and sums of sales, purchases and staff. */
export const formatMoney = (amount: number): string => `${formatWhole(amount)} د.ع`

// Adding 0 turns the -0 of a small negative amount into 0.
export const formatWhole = (amount: number): string => formatNumber(Math.round(amount) + 0)

/** Dinars as the server gives them: "1,234.5 د.ع". For books and balances, where two figures must agree. */
export const formatAmount = (amount: number | ExactAmount): string => `${formatExact(amount)} د.ع`

const grouped = new Intl.NumberFormat('en-US')

/** The server sends large amounts as digits: as a number they would lose their last ones. */
export const formatExact = (amount: number | ExactAmount): string =>
  typeof amount === 'string' ? grouped.format(BigInt(amount)) : formatNumber(amount)
