import { type RefObject, useEffect } from 'react'
import { useStable } from '../useStable'

type ElementRef = RefObject<HTMLElement | null>

/**
 * While active, tells of a press outside the panel and its anchor. A press in an overlay that opened later, such as a
 * menu of the panel's own, is none.
 */
export function usePressOutside(panel: ElementRef, anchor: ElementRef, active: boolean, onPress: () => void): void {
  const press = useStable((event: PointerEvent) => {
    const target = event.target as Element
    if (!panel.current || panel.current.contains(target) || anchor.current?.contains(target)) return
    const overlay = target.closest('[data-overlay]')
    const isLater = overlay && panel.current.compareDocumentPosition(overlay) & Node.DOCUMENT_POSITION_FOLLOWING
    if (!isLater) onPress()
  })
  useEffect(() => {
    if (!active) return
    window.addEventListener('pointerdown', press, { capture: true })
    return () => window.removeEventListener('pointerdown', press, { capture: true })
  }, [active, press])
}
