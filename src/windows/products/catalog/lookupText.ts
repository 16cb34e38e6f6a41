/** Model numbers hold letters, or are shorter. */
export const isBarcode = (code: string): boolean => /^[0-9]{8,}$/.test(code)

/** Records from outside hold values of any kind; only texts and numbers say something to the user. */
export const anyText = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : ''
