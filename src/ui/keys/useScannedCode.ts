import { type KeyboardEvent, useRef, useState } from 'react'
import { keyFromCode } from './keyFromCode'
import { createScanReader } from './useBarcodeScanner'

/** A wireless scanner may halt for a moment in the middle of a code; a hand needs longer to reach for it. */
const HALT_MS = 400

const nothingTyped = { typed: '', placed: '', at: Number.NEGATIVE_INFINITY }

/**
 * For `onKeyDown` of a text field: gives a code once it has been scanned into it, and what the field held before. By itself
 * the code would stand wherever the caret was, in the middle of another, and under an Arabic layout with Arabic letters.
 */
export function useScannedCode(): (event: KeyboardEvent<HTMLInputElement>) => { code: string; before: string } | null {
  const [read] = useState(() => createScanReader())
  const burst = useRef({ ...nothingTyped, before: '' })
  return ({ nativeEvent, currentTarget }) => {
    const { key, timeStamp } = nativeEvent
    if (timeStamp - burst.current.at > HALT_MS) burst.current = { ...nothingTyped, before: currentTarget.value }
    const { before, typed, placed } = burst.current
    const isScan = read(nativeEvent) !== null
    if (key === 'Enter') {
      burst.current = { ...nothingTyped, before }
      // By their place the keys tell letters and digits only.
      return isScan ? { code: /[^ -~]/.test(typed) ? placed : typed, before } : null
    }
    // Some Arabic keys type two letters; the names of the others are plain ones.
    const text = key.length === 1 || /[^ -~]/.test(key) ? key : ''
    burst.current = { before, typed: typed + text, placed: placed + keyFromCode(nativeEvent), at: timeStamp }
    return null
  }
}
