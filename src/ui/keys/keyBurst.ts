import { keyFromCode } from './keyFromCode'

/** The longest pause between two keys of one scanned code. */
export const SCAN_KEY_GAP_MS = 50
const SHORTEST_BURST = 3

type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'shiftKey' | 'timeStamp' | 'repeat'>

/**
 * Tells the Enter that a barcode scanner sends after its code from one that a person pressed. The returned function
 * takes every key press of the page in order and is true for such an Enter.
 */
export function createKeyBurst(): (press: KeyPress) => boolean {
  let length = 0
  let lastAt = Number.NEGATIVE_INFINITY
  return (press) => {
    // The time of the press, not of its handling: on a busy page a person's keys are handled together, too.
    if (press.repeat || press.timeStamp - lastAt > SCAN_KEY_GAP_MS) length = 0
    lastAt = press.timeStamp
    if (press.key === 'Enter') {
      const endsBurst = length >= SHORTEST_BURST
      length = 0
      return endsBurst
    }
    if (!press.repeat && keyFromCode(press)) length += 1
    return false
  }
}
