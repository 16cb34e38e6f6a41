import { useRef, useState } from 'react'
import { type PosProduct, pos } from '../../../api/kestav/pos'
import { toast } from '../../../state/toasts'
import { failureMessage } from '../../../ui/writes/failures'
import { useTryAgain } from '../../../ui/writes/useTryAgain'
import { PosSettingsStore } from '../posSettings'
import { refuseScan, scanFeedback } from '../scanFeedback'

type ProductScan = {
  /** Shows the code in the product search. */
  onCode: (code: string) => void
  /** Gives whether the product is in the cart now. */
  onFound: (product: PosProduct, code: string) => boolean
}

/** A code for which the server had no answer, and why. Two pieces of one product are two of them. */
type UnreadCode = { code: string; onFound: ProductScan['onFound']; error: unknown }

/** Looks up scanned and typed codes; the one product that a code stands for goes into the cart. */
export function useProductScan() {
  const running = useRef(new Set<Promise<boolean>>())
  const [isLooking, setLooking] = useState(false)
  const [unread, setUnread] = useState<readonly UnreadCode[]>([])
  /** Known at once: what is forgotten while it is looked up must not come into the next cart. */
  const kept = useRef(unread)

  function keep(codes: readonly UnreadCode[]) {
    kept.current = codes
    setUnread(codes)
  }

  function scan(text: string, { onCode, onFound }: ProductScan) {
    const code = text.trim()
    if (!code) return
    onCode(code)
    if (!PosSettingsStore.getState().scanAddsToCart) return
    const search = find(code, onFound).catch((error: unknown) => {
      refuseScan()
      toast.error(failureMessage(error))
      // The piece has been put aside as scanned: its code must not go with a message that nobody sees.
      keep([...kept.current, { code, onFound, error }])
      return false
    })
    follow(search)
  }

  function follow(search: Promise<boolean>) {
    running.current.add(search)
    setLooking(true)
    void search.then(() => {
      running.current.delete(search)
      setLooking(running.current.size > 0)
    })
  }

  function lookUpAgain() {
    for (const entry of kept.current) {
      const onFound: ProductScan['onFound'] = (product, code) => {
        const isWanted = kept.current.includes(entry)
        return isWanted && entry.onFound(product, code)
      }
      const search = find(entry.code, onFound).then(
        (isEntered) => {
          keep(kept.current.filter((one) => one !== entry))
          return isEntered
        },
        () => false,
      )
      follow(search)
    }
  }
  const errors = unread.map(({ error }) => error)
  useTryAgain(errors, isLooking, lookUpAgain)

  /** Whether all that was scanned is in the cart, once the server has answered. */
  async function allEntered(): Promise<boolean> {
    if (running.current.size === 0) lookUpAgain()
    // More may be scanned while the server answers; it must not join the sale after its total was confirmed.
    while (running.current.size > 0) {
      if (!(await Promise.all(running.current)).every(Boolean)) return false
    }
    return kept.current.length === 0
  }

  return { scan, isLooking, unread, forgetUnread: () => keep([]), allEntered }
}

async function find(code: string, onFound: ProductScan['onFound']): Promise<boolean> {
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
}
