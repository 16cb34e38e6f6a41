import { useRef, useState } from 'react'
import { type PosProduct, pos } from '../../../api/kestav/pos'
import { toast } from '../../../state/toasts'
import { failureMessage } from '../../../ui/writes/failures'
import { PosSettingsStore } from '../posSettings'
import { refuseScan, scanFeedback } from '../scanFeedback'

type ProductScan = {
  /** Shows the code in the product search. */
  onCode: (code: string) => void
  /** Gives whether the product is in the cart now. */
  onFound: (product: PosProduct, code: string) => boolean
}

/** Looks up scanned and typed codes; the one product that a code stands for goes into the cart. */
export function useProductScan() {
  const running = useRef(new Set<Promise<boolean>>())
  const [isLooking, setLooking] = useState(false)

  function scan(text: string, { onCode, onFound }: ProductScan) {
    const code = text.trim()
    if (!code) return
    onCode(code)
    if (!PosSettingsStore.getState().scanAddsToCart) return
    const search = find(code, onFound)
    running.current.add(search)
    setLooking(true)
    void search.then(() => {
      running.current.delete(search)
      setLooking(running.current.size > 0)
    })
  }

  /** Whether all that was scanned is in the cart, once the server has answered. */
  async function allEntered(): Promise<boolean> {
    // More may be scanned while the server answers; it must not join the sale after its total was confirmed.
    while (running.current.size > 0) {
      if (!(await Promise.all(running.current)).every(Boolean)) return false
    }
    return true
  }

  return { scan, isLooking, allEntered }
}

async function find(code: string, onFound: ProductScan['onFound']): Promise<boolean> {
  try {
    const { rows } = await pos.products({ page: 1, pageSize: 2, search: code })
    if (rows.length > 1) {
      // The list shows them all.
      refuseScan()
      return false
    }
    const [product] = rows
    const isEntered = product !== undefined && onFound(product, code)
    if (PosSettingsStore.getState().scanSound) scanFeedback(product !== undefined)
    if (!product) toast.error(`لا يوجد منتج بالباركود ${code}`)
    return isEntered
  } catch (error) {
    refuseScan()
    toast.error(failureMessage(error))
  }
  return false
}
