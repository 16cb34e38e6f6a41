import { SCAN_KEY_GAP_MS } from '../keys/keyBurst'
import { createScanReader } from '../keys/useBarcodeScanner'

/** No hand types so many digits and Enter that fast. */
const SHORTEST_CODE = 5

const setInput = Object.getOwnPropertyDescriptor(globalThis.HTMLInputElement?.prototype ?? {}, 'value')?.set

function putBack(field: HTMLInputElement | HTMLSelectElement, value: string) {
  if (field instanceof HTMLSelectElement) {
    if (field.value === value) return
    field.value = value
    field.dispatchEvent(new Event('change', { bubbles: true }))
    return
  }
  setInput?.call(field, value)
  field.dispatchEvent(new Event('input', { bubbles: true }))
  if (field.type === 'text') field.select()
}

/**
 * For the `ref` of a field that holds an amount, a date or a choice and never a code: what a scanner has typed into it goes,
 * and what stood there comes back. A list takes digits for the beginning of an entry.
 */
export function forgetScans(field: HTMLInputElement | HTMLSelectElement | null) {
  if (!field) return
  const read = createScanReader(SHORTEST_CODE)
  let before = field.value
  let lastAt = Number.NEGATIVE_INFINITY
  const press = (event: KeyboardEvent) => {
    if (event.timeStamp - lastAt > SCAN_KEY_GAP_MS) before = field.value
    lastAt = event.timeStamp
    if (read(event) !== null) putBack(field, before)
  }
  const element: HTMLElement = field
  element.addEventListener('keydown', press)
  return () => element.removeEventListener('keydown', press)
}
