import type { AuditLine } from '../../../../shared/inventoryAudit'

export const MOST_PIECES = 1_000_000_000

/** The count that a text stands for; null when it stands for none. */
export function countOf(text: string): number | null {
  return /^[0-9]+$/.test(text) && Number(text) <= MOST_PIECES ? Number(text) : null
}

/** Whether the scanned code names exactly this line's product. */
export const hasCode = ({ product }: AuditLine, code: string): boolean =>
  [product.barcode, product.sku, product.current_barcode, product.current_sku, String(product.id)].includes(code)

export const SAME_CODE_MS = 500

/** Drops a code that comes again at once: readers often send it twice. */
export function createRepeatGuard(): (code: string, now: number) => boolean {
  let last = { code: '', at: 0 }
  return (code, now) => {
    if (code === last.code && now - last.at < SAME_CODE_MS) return false
    last = { code, at: now }
    return true
  }
}
