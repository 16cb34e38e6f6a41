import type { Company } from '../company/company'
import { readable, type Value } from './readable'

/** A table as CSV text that spreadsheet programs open in Arabic and never run as formulas. */
export function csv(company: Pick<Company, 'settings'>, rows: readonly (readonly Value[])[]) {
  const cell = (value: Value) => {
    const text = String(readable(company, value))
    const isFormula = typeof value === 'string' && /^[=+\-@\t\r\n]/.test(text)
    return `"${(isFormula ? `'${text}` : text).replaceAll('"', '""')}"`
  }
  return `\uFEFF${rows.map((row) => row.map(cell).join(',')).join('\r\n')}`
}
