import { formatNumber } from '../format'

/** Whole dinars, halves upward: "1,235 د.ع". */
export const formatMoney = (amount: number): string => `${formatWhole(amount)} د.ع`

// Adding 0 turns the -0 of a small negative amount into 0.
export const formatWhole = (amount: number): string => formatNumber(Math.round(amount) + 0)
