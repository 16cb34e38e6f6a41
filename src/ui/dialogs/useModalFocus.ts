import { type RefObject, useEffect } from 'react'
import type { KeyAnswer } from '../keys/keyLayers'
import { useStable } from '../useStable'
import { isVisible, tabStops } from './focusable'
import { useReturnFocus } from './returnFocus'

type ModalFocus = {
  leaving?: boolean
  /** What has the focus first: the first visible element of the first selector that finds one, else the modal itself. */
  first?: readonly string[]
}

/**
 * Moves the focus into a modal as it opens, and back to where it was as it goes. Gives what the modal's key layer asks
 * about Tab, which leads round inside.
 */
export function useModalFocus(modal: RefObject<HTMLElement | null>, { leaving = false, first = [] }: ModalFocus = {}) {
  const remember = useReturnFocus(modal, leaving)
  const enter = useStable(() => {
    remember()
    // On a busy page the user may be at work by now.
    if (modal.current?.contains(document.activeElement)) return
    const visible = (selector: string) =>
      [...(modal.current?.querySelectorAll<HTMLElement>(selector) ?? [])].find(isVisible)
    const target = first.map(visible).find(Boolean) ?? modal.current
    target?.focus()
  })
  useEffect(() => {
    const frame = requestAnimationFrame(() => enter())
    return () => cancelAnimationFrame(frame)
  }, [enter])

  return (event: KeyboardEvent): KeyAnswer => {
    if (event.key !== 'Tab' || !modal.current) return 'page'
    const stops = tabStops(modal.current)
    const focused = document.activeElement
    const isInside = focused !== modal.current && modal.current.contains(focused)
    if (isInside && focused !== stops.at(event.shiftKey ? 0 : -1)) return 'page'
    ;(stops.at(event.shiftKey ? -1 : 0) ?? modal.current).focus()
    return 'taken'
  }
}
