import { SCAN_KEY_GAP_MS } from '../keys/keyBurst'
import { createScanReader } from '../keys/useBarcodeScanner'

/** No hand types so many digits and Enter that fast. */
const SHORTEST_CODE = 5

const setValue = Object.getOwnPropertyDescriptor(globalThis.HTMLInputElement?.prototype ?? {}, 'value')?.set

/**
 * For the `ref` of a field that holds an amount or a date and never a code: what a scanner has typed into it goes, and what
 * stood there comes back.
 */
export function forgetScans(input: HTMLInputElement | null) {
  if (!input) return
  const read = createScanReader(SHORTEST_CODE)
  let before = input.value
  let lastAt = Number.NEGATIVE_INFINITY
  function press(event: KeyboardEvent) {
    if (!input) return
    if (event.timeStamp - lastAt > SCAN_KEY_GAP_MS) before = input.value
    lastAt = event.timeStamp
    if (read(event) === null) return
    setValue?.call(input, before)
    input.dispatchEvent(new Event('input', { bubbles: true }))
    if (input.type === 'text') input.select()
  }
  input.addEventListener('keydown', press)
  return () => input.removeEventListener('keydown', press)
}
