import { type KeyboardEvent, useState } from 'react'
import type { PosProduct } from '../../../api/kestav/pos'
import { walkList } from '../../../ui/lists/walkList'

/**
 * The product that the arrow keys have come to from the search field; Enter there adds it. Another search starts without
 * one, so that a scanned code is looked up. `rows` is absent while the list still shows an earlier search.
 */
export function useProductCursor(rows: readonly PosProduct[] | undefined, search: string) {
  const [cursor, setCursor] = useState({ search, place: -1 })
  const place = cursor.search === search ? cursor.place : -1
  const current = rows?.[place]
  return {
    id: current?.id ?? null,
    press(event: KeyboardEvent, add: (product: PosProduct) => void) {
      if (event.ctrlKey || event.metaKey || (event.key === 'Enter' && place < 0)) return
      // Pressed before the products have come, the arrow leads to the first of them.
      if (!rows && event.key === 'ArrowDown') return setCursor({ search, place: 0 })
      const move = (product: PosProduct) => setCursor({ search, place: rows?.indexOf(product) ?? -1 })
      walkList(event, { options: rows ?? [], current, onMove: move, onChoose: add, homeAndEnd: false })
    },
  }
}
