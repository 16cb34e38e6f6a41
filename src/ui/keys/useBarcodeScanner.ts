import { useLayoutEffect } from 'react'
import { isEditable } from '../fields/editable'
import { useStable } from '../useStable'
import { SCAN_KEY_GAP_MS } from './keyBurst'
import { keyFromCode } from './keyFromCode'

const MIN_SCAN_LENGTH = 6

type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'shiftKey' | 'timeStamp'>

/** Collects the keys of a scanner; gives the code with its closing Enter, if it is long enough. */
export function createScanReader(minLength = MIN_SCAN_LENGTH): (press: KeyPress) => string | null {
  let code = ''
  let lastAt = Number.NEGATIVE_INFINITY
  return (press) => {
    if (press.timeStamp - lastAt > SCAN_KEY_GAP_MS) code = ''
    lastAt = press.timeStamp
    if (press.key !== 'Enter') {
      code += keyFromCode(press)
      return null
    }
    const scanned = code
    code = ''
    return scanned.length >= minLength ? scanned : null
  }
}

/** While enabled, calls the action with each code scanned outside a field. */
export function useBarcodeScanner(onScan: (code: string) => void, enabled: boolean, minLength?: number): void {
  const scan = useStable(onScan)
  useLayoutEffect(() => {
    if (!enabled) return
    const read = createScanReader(minLength)
    function press(event: KeyboardEvent) {
      if (isEditable(event.target) || event.ctrlKey || event.altKey || event.metaKey) return
      const code = read(event)
      if (code === null) return
      event.preventDefault()
      scan(code)
    }
    window.addEventListener('keydown', press)
    return () => window.removeEventListener('keydown', press)
  }, [scan, enabled, minLength])
}
