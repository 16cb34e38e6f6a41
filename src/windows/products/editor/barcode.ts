/** The last digit of an EAN-13 code, from the twelve before it. */
export function ean13CheckDigit(digits: string): number {
  const sum = [...digits].reduce((total, digit, place) => total + Number(digit) * (place % 2 ? 3 : 1), 0)
  return (10 - (sum % 10)) % 10
}

/** A code for a product that came without one. Codes that begin with 29 are free for use inside a shop. */
export function generateBarcode(random: () => number = Math.random): string {
  const digits = `29${Array.from({ length: 10 }, () => Math.floor(random() * 10)).join('')}`
  return `${digits}${ean13CheckDigit(digits)}`
}
