import { useCallback, useEffect, useRef } from 'react'
import { SCAN_KEY_GAP_MS } from '../../../ui/keys/keyBurst'

/**
 * Gives a field the focus as soon as no scanner is at work: in the middle of a code it would take the rest of it, and a
 * part of a code can be another product's number.
 */
export function useQuietFocus(): (focus: () => void) => void {
  const lastKeyAt = useRef(Number.NEGATIVE_INFINITY)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      lastKeyAt.current = event.timeStamp
    }
    window.addEventListener('keydown', press, { capture: true })
    return () => {
      clearTimeout(timer.current)
      window.removeEventListener('keydown', press, { capture: true })
    }
  }, [])
  return useCallback((focus) => {
    const wait = () => {
      const quietIn = lastKeyAt.current + SCAN_KEY_GAP_MS - performance.now()
      if (quietIn < 0) focus()
      else timer.current = setTimeout(wait, quietIn + 1)
    }
    clearTimeout(timer.current)
    wait()
  }, [])
}
