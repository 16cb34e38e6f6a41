import { type KeyboardEvent, useRef, useState } from 'react'
import { SCAN_KEY_GAP_MS } from './keyBurst'
import { createScanReader } from './useBarcodeScanner'

/**
 * For `onKeyDown` of a text field: gives a code once it has been scanned into it. By itself the code would stand wherever
 * the caret was, in the middle of another, and under an Arabic layout with Arabic letters.
 */
export function useScannedCode(): (event: KeyboardEvent<HTMLInputElement>) => { code: string; before: string } | null {
  const [read] = useState(() => createScanReader())
  /** What the field held before the code, and what the keys have typed since. */
  const burst = useRef({ before: '', typed: '', at: Number.NEGATIVE_INFINITY })
  return ({ nativeEvent, currentTarget }) => {
    const { key, timeStamp } = nativeEvent
    if (timeStamp - burst.current.at > SCAN_KEY_GAP_MS)
      burst.current = { before: currentTarget.value, typed: '', at: 0 }
    burst.current.at = timeStamp
    // Some Arabic keys type two letters.
    if (key.length === 1 || /[^ -~]/.test(key)) burst.current.typed += key
    const code = read(nativeEvent)
    if (code === null) return null
    const { before, typed } = burst.current
    // By their place the keys tell letters and digits only.
    return { code: /[^ -~]/.test(typed) ? code : typed, before }
  }
}
