import { latinDigits } from '../../../ui/digits'

/** The number that a text stands for; 0 when it is none. */
export function typedNumber(text: string | undefined): number {
  const number = Number(latinDigits(text ?? ''))
  return Number.isFinite(number) ? number : 0
}
