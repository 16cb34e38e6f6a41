/** A whole number as a field of figures gives it; null for none, and for one that no number holds exactly. */
export function wholeNumberOf(text: string): number | null {
  return /^-?\d+$/.test(text) && Number.isSafeInteger(Number(text)) ? Number(text) : null
}
