import { useEffect } from 'react'
import { CartStore } from '../../../state/cart'
import { isEditable } from '../../../ui/editable'
import { SCAN_KEY_GAP_MS } from '../../../ui/keyBurst'
import { createScanReader } from '../../../ui/useBarcodeScanner'
import { useStable } from '../../../ui/useStable'

/** On the part of the page whose fields hold the figures of the cart. */
export const CART_FIGURES = { 'data-cart-figures': '' }
/** On a field that does something with a scanned code itself. */
export const TAKES_SCANS = { 'data-takes-scans': '' }

const isWithin = (target: EventTarget | null, selector: string) =>
  target instanceof Element && target.closest(selector) !== null
/** Dialogs stand outside the window; their fields are their own business. */
const readsItself = (target: EventTarget | null) =>
  isEditable(target) && (isWithin(target, '[data-takes-scans]') || !isWithin(target, '[data-window="pos"]'))

function cartFigures() {
  const { lines, discountMode, discountValue, submissionToken } = CartStore.getState()
  return { lines, discountMode, discountValue, submissionToken }
}

type PosScanner = {
  active: boolean
  onScan: (code: string) => void
  /** A code that nothing takes now: the cashier looks at the goods, not at the screen. */
  onRefused: () => void
  /** Something else has to be finished first. */
  paused: boolean
}

/**
 * Reads scanned codes. A cashier who has just typed a quantity and scans the next product wants no quantity of thirteen
 * digits: such a field gets its figure back. A customer's field keeps the code, to be replaced by what is scanned next.
 */
export function usePosScanner({ active, onScan, onRefused, paused }: PosScanner): void {
  const take = useStable((code: string) => (paused ? onRefused() : onScan(code)))
  const refuse = useStable(onRefused)
  useEffect(() => {
    if (!active) return
    const read = createScanReader()
    let lastAt = Number.NEGATIVE_INFINITY
    /** The cart before the first key of a code that began in one of its fields. */
    let before: ReturnType<typeof cartFigures> | null = null

    function press(event: KeyboardEvent) {
      const { target, timeStamp } = event
      if (readsItself(target) || event.ctrlKey || event.altKey || event.metaKey) return
      const isFigure = isEditable(target) && isWithin(target, '[data-cart-figures]')
      if (timeStamp - lastAt > SCAN_KEY_GAP_MS) before = isFigure ? cartFigures() : null
      lastAt = timeStamp
      const code = read(event)
      if (code === null) return
      event.preventDefault()
      if (isEditable(target) && !isFigure) {
        if (target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement) target.select()
        return refuse()
      }
      // The keys would have marked whatever was pressed last.
      ;(document.activeElement as HTMLElement | null)?.blur()
      if (before) CartStore.setState(before)
      take(code)
    }
    window.addEventListener('keydown', press)
    return () => window.removeEventListener('keydown', press)
  }, [take, refuse, active])
}
