import type { StockRow } from '../../../api/kestav/stockOperations'
import type { DraftFields } from '../../../navigation/assistantDrafts'

export type TransferLine = { row: StockRow; quantity: number }

type Fields = DraftFields<'transfer'>
/** As the assistant hands it over: with the names under which the products are found. */
export type TransferDraft = Omit<Fields, 'items'> & { items: (Fields['items'][number] & { name?: string })[] }

/**
 * The lines that a draft asks for, as far as the place that gives has them. `found` holds for each item what the search
 * for its name gave.
 */
export function draftedLines(items: TransferDraft['items'], found: readonly (readonly StockRow[])[]) {
  const lines = items.flatMap(({ product_id, color, quantity }, index): TransferLine[] => {
    const row = found[index]?.find((row) => row.product_id === product_id && (!color || row.variant_name === color))
    const pieces = Math.min(Math.floor(quantity), row?.available ?? 0)
    return row && pieces > 0 ? [{ row, quantity: pieces }] : []
  })
  const wanted = items.reduce((sum, { quantity }) => sum + quantity, 0)
  return { lines, isShort: lines.reduce((sum, { quantity }) => sum + quantity, 0) < wanted }
}

/** What is chosen already stays as it is. */
export const withNewLines = (lines: readonly TransferLine[], more: readonly TransferLine[]): TransferLine[] => [
  ...lines,
  ...more.filter(({ row }, index) => [...lines, ...more.slice(0, index)].every((line) => line.row.id !== row.id)),
]
