import { useEffect, useRef, useState } from 'react'
import type { PosProduct } from '../../../api/kestav/pos'
import { CartStore, type SaleMode } from '../../../state/cart'
import { useStable } from '../../../ui/useStable'
import { addToCart, type ProductQuestion, questionFor } from './cartEntry'

/** Brings products into the cart, one after the other, and asks what has to be asked about them. */
export function useProductEntry(isSelling: boolean) {
  const [question, setQuestion] = useState<ProductQuestion | null>(null)
  /** Known at once: the next product may be found before the question is drawn. */
  const isAsking = useRef(false)
  /** Found while the cart could not take them. */
  const [waiting, setWaiting] = useState<readonly PosProduct[]>([])
  /** Whether the cart is sold is open until the same cart has been sent again; by itself it must not change meanwhile. */
  const isOpen = CartStore((s) => s.submissionToken !== null)

  function ask(next: ProductQuestion | null) {
    isAsking.current = next !== null
    setQuestion(next)
  }
  function enter(product: PosProduct, color?: string): boolean {
    const next = questionFor(product, color)
    ask(next)
    if (!next) addToCart(product, color)
    return next === null
  }

  useEffect(() => {
    const [next, ...others] = waiting
    if (!next || isSelling || isOpen || question) return
    setWaiting(others)
    enter(next)
  })

  /** Whether the product is in the cart now. One that was scanned during a sale belongs to the next. */
  const add = useStable((product: PosProduct, forNextSale = false): boolean => {
    if (!forNextSale && !isSelling && !isAsking.current) return enter(product)
    setWaiting((others) => [...others, product])
    return false
  })
  return {
    question,
    add,
    chooseOption: (color: string) => question && enter(question.product, color),
    confirmSaleMode: (mode: SaleMode) => {
      if (question?.about === 'mode') addToCart(question.product, question.color, mode)
      ask(null)
    },
    closeQuestion: () => ask(null),
  }
}
