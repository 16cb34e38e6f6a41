/** A table as CSV text that spreadsheet programs open in Arabic and never run as formulas. */
export function csv(rows: readonly (readonly (string | number)[])[]) {
  const cell = (value: string | number) => {
    const text = typeof value === 'string' && /^[=+\-@\t\r\n]/.test(value) ? `'${value}` : String(value)
    return `"${text.replaceAll('"', '""')}"`
  }
  return `\uFEFF${rows.map((row) => row.map(cell).join(',')).join('\r\n')}`
}
