export type CsvCell = string | number | null | undefined

/** The text of a CSV file, with the mark by which spreadsheets know UTF-8. */
export const csvText = (rows: readonly (readonly CsvCell[])[]): string =>
  `\uFEFF${rows.map((row) => row.map(csvCell).join(',')).join('\r\n')}`

function csvCell(value: CsvCell): string {
  const text = String(value ?? '')
  // A spreadsheet would run a typed "=…" as a formula; a negative number is harmless.
  const isFormula = typeof value === 'string' && /^[=+\-@\t\r\n]/.test(text)
  return `"${isFormula ? "'" : ''}${text.replaceAll('"', '""')}"`
}
