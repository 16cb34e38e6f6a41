import { latinDigits } from '../../../ui/fields/digits'

/** The number that a text stands for, also one with separators between its thousands; not a number when it is none. */
const numberOf = (text: string) => Number(latinDigits(text).replace(/[,٬](?=\d{3}(?!\d))/g, ''))

/** 0 when the text is no number. */
export function typedNumber(text: string | undefined): number {
  const number = numberOf(text ?? '')
  return Number.isFinite(number) ? number : 0
}

/** Whether the text can stand for somebody's share; an empty one is no share. */
export const isShare = (text: string): boolean => numberOf(text) >= 0 && Number.isFinite(numberOf(text))
