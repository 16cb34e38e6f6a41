export const digitsOf = (text: string): string => text.replace(/[^0-9]/g, '')

/** Arabic and Persian digits as Latin ones; all else stays. */
export const latinDigits = (text: string): string =>
  text.replace(/[\u0660-\u0669\u06f0-\u06f9]/g, (digit) => String(digit.charCodeAt(0) % 16))
