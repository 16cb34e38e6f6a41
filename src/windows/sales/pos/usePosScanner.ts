import { useEffect } from 'react'
import { CartStore } from '../../../state/cart'
import { isEditable } from '../../../ui/editable'
import { SCAN_KEY_GAP_MS } from '../../../ui/keyBurst'
import { createScanReader } from '../../../ui/useBarcodeScanner'
import { useStable } from '../../../ui/useStable'

/** On the part of the page whose fields hold the figures of the cart. */
export const CART_FIGURES = { 'data-cart-figures': '' }
const isCartFigure = (target: EventTarget | null) =>
  target instanceof Element && target.closest('[data-cart-figures]') !== null

function cartFigures() {
  const { lines, discountMode, discountValue, submissionToken } = CartStore.getState()
  return { lines, discountMode, discountValue, submissionToken }
}

/**
 * While enabled, calls the action with each scanned code. Text fields keep what is scanned into them; but a cashier who
 * has just typed a quantity and scans the next product wants no quantity of thirteen digits.
 */
export function usePosScanner(onScan: (code: string) => void, enabled: boolean): void {
  const scan = useStable(onScan)
  useEffect(() => {
    if (!enabled) return
    const read = createScanReader()
    let lastAt = Number.NEGATIVE_INFINITY
    /** The cart before the first key of a code that began in one of its fields. */
    let before: ReturnType<typeof cartFigures> | null = null

    function press(event: KeyboardEvent) {
      const { target, timeStamp } = event
      if ((isEditable(target) && !isCartFigure(target)) || event.ctrlKey || event.altKey || event.metaKey) return
      if (timeStamp - lastAt > SCAN_KEY_GAP_MS) before = isEditable(target) ? cartFigures() : null
      lastAt = timeStamp
      const code = read(event)
      if (code === null) return
      event.preventDefault()
      // The keys would have marked whatever was pressed last.
      ;(document.activeElement as HTMLElement | null)?.blur()
      if (before) CartStore.setState(before)
      scan(code)
    }
    window.addEventListener('keydown', press)
    return () => window.removeEventListener('keydown', press)
  }, [scan, enabled])
}
