import { type RefObject, useLayoutEffect } from 'react'

/**
 * Lets the mouse wheel scroll a row that is too long for its place, and marks the ends behind which there is more, for
 * the style sheet: `data-more` is "left", "right" or "left right".
 */
export function useSidewaysScroll(row: RefObject<HTMLElement | null>) {
  useLayoutEffect(() => {
    const element = row.current
    if (!element) return
    function mark() {
      if (!element) return
      // By its buttons: the highlight behind them may still be on its way.
      const place = element.getBoundingClientRect()
      const first = element.querySelector(':scope > button')?.getBoundingClientRect() ?? place
      const last = element.lastElementChild?.getBoundingClientRect() ?? place
      const ends = [last.left < place.left - 1 && 'left', first.right > place.right + 1 && 'right']
        .filter(Boolean)
        .join(' ')
      if (element.dataset.more !== ends) element.dataset.more = ends
    }
    function turn(event: WheelEvent) {
      if (!element || event.ctrlKey || Math.abs(event.deltaX) > Math.abs(event.deltaY)) return
      const before = element.scrollLeft
      element.scrollLeft -= event.deltaY
      // At its end the row leaves the wheel to the page.
      if (element.scrollLeft !== before) event.preventDefault()
    }
    mark()
    const size = new ResizeObserver(mark)
    size.observe(element)
    element.addEventListener('scroll', mark, { passive: true })
    element.addEventListener('wheel', turn, { passive: false })
    return () => {
      size.disconnect()
      element.removeEventListener('scroll', mark)
      element.removeEventListener('wheel', turn)
    }
  }, [row])
}
