import { useLayoutEffect } from 'react'
import { CartStore } from '../../../state/cart'
import { isTextField } from '../../../ui/fields/editable'
import { createScanReader } from '../../../ui/keys/useBarcodeScanner'
import { useFieldScanner } from '../../../ui/keys/useFieldScanner'
import { useStable } from '../../../ui/useStable'

/** On a field that does something with a scanned code itself. */
export const TAKES_SCANS = { 'data-takes-scans': '' }

type PosScanner = {
  active: boolean
  onScan: (code: string) => void
  /** A code that nothing takes now: the cashier looks at the goods, not at the screen. */
  onRefused: () => void
  /** Something else has to be finished first. */
  paused: boolean
}

/** Reads the codes that are scanned at the till. None is lost without a sound. */
export function usePosScanner({ active, onScan, onRefused, paused }: PosScanner): void {
  useFieldScanner((code) => (paused ? onRefused() : onScan(code)), active, rememberFigures)
  const refuse = useStable(onRefused)
  useLayoutEffect(() => {
    if (!active) return
    const read = createScanReader()
    function press(event: KeyboardEvent) {
      if (!isCustomerField(event.target) || event.ctrlKey || event.altKey || event.metaKey) return
      if (read(event) === null) return
      // It would submit the form.
      event.preventDefault()
      // The next code takes the place of this one.
      event.target.select()
      refuse()
    }
    window.addEventListener('keydown', press)
    return () => window.removeEventListener('keydown', press)
  }, [refuse, active])
}

function rememberFigures() {
  const { lines: noted, discountMode, discountValue, submissionToken } = CartStore.getState()
  return () => {
    // A product that was looked up meanwhile stays; a line whose quantity became the code's first 0 comes back.
    const added = CartStore.getState().lines.filter((line) => !noted.some(({ key }) => key === line.key))
    CartStore.setState({
      lines: [...noted, ...added],
      discountMode,
      discountValue,
      submissionToken: added.length > 0 ? null : submissionToken,
    })
  }
}

/** The customer search and the new customer's form. Dialogs stand outside the window: their fields are their own. */
const isCustomerField = (target: EventTarget | null): target is HTMLInputElement | HTMLTextAreaElement =>
  target instanceof Element &&
  isTextField(target) &&
  target.closest('[data-window="pos"]') !== null &&
  !target.closest('[data-takes-scans], [data-figure-fields]')
