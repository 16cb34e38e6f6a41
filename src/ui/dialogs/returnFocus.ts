import { type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { useStable } from '../useStable'
import { isVisible } from './focusable'

const focused = () => {
  const { activeElement } = document
  return activeElement instanceof HTMLElement && activeElement !== document.body ? activeElement : null
}
const isUsable = (element: HTMLElement) => element.isConnected && !element.matches(':disabled')

/**
 * Remembers where the user was before an overlay opened, and leads him back there when it closes with the focus in it.
 * Where that can't take the focus any more, such as a button for selected rows, he goes on in the table of his window.
 * The overlay calls the returned function just before it takes the focus: a dialog that opens from another one's answer
 * finds the focus on its way back from there.
 */
export function useReturnFocus(overlay: RefObject<HTMLElement | null>, leaving = false): () => void {
  const [first] = useState(focused)
  const place = useRef(placeOf(first))
  const giveBack = useStable(() => {
    if (!focused() || overlay.current?.contains(document.activeElement)) goTo(place.current)
  })
  useLayoutEffect(() => {
    if (leaving) giveBack()
  }, [leaving, giveBack])
  useLayoutEffect(
    () => () => {
      // Some go without an animation.
      giveBack()
      // What an expanded drawer has covered is there again only now.
      queueMicrotask(() => !focused() && goTo(place.current))
    },
    [giveBack],
  )
  return useStable(() => {
    const now = focused()
    if (now && !overlay.current?.contains(now)) place.current = placeOf(now)
  })
}

type Place = { element: HTMLElement | null; window: Element | null }

const placeOf = (element: HTMLElement | null): Place => ({ element, window: element?.closest('[data-window]') ?? null })

function goTo({ element, window }: Place) {
  const goToTable = () => {
    const tables = window?.querySelectorAll<HTMLElement>('.k-table-panel > .scroll') ?? []
    ;[...tables].find(isVisible)?.focus({ preventScroll: true })
  }
  if (!element || !isUsable(element)) return goToTable()
  element.focus({ preventScroll: true })
  // What the dialog has started may switch the button off or take it away a moment later.
  const lookAtIt = () => {
    if (isUsable(element)) return
    watch.disconnect()
    if (!focused() || document.activeElement === element) goToTable()
  }
  const watch = new MutationObserver(lookAtIt)
  watch.observe(window ?? element, { subtree: true, childList: true, attributeFilter: ['disabled'] })
  // The browser may tell of the blur while the button is being removed.
  const stopWatching = () =>
    queueMicrotask(() => {
      lookAtIt()
      watch.disconnect()
    })
  element.addEventListener('blur', stopWatching, { once: true })
}
