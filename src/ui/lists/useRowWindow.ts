import { type RefObject, useLayoutEffect, useState } from 'react'

/** Rows kept ready on either side of those in view. */
const SPARE = 12
/** New rows come so many at a time: each has a lot to lay out, and twenty at once would hold up the next key press. */
const STEP = 4

/**
 * Which rows of a long table to draw, all of the same height in pixels: those in view and some around them. `before` and
 * `after` are the heights that stand for the others.
 */
export function useRowWindow(scroll: RefObject<HTMLElement | null>, count: number, rowHeight: number) {
  const [view, setView] = useState({ start: 0, end: 2 * SPARE })
  useLayoutEffect(() => {
    const element = scroll.current
    if (!element) return
    function follow() {
      if (!element) return
      const start = Math.floor(element.scrollTop / rowHeight / STEP) * STEP
      const end = start + Math.ceil(element.clientHeight / rowHeight) + STEP
      setView((now) => (now.start === start && now.end === end ? now : { start, end }))
    }
    follow()
    const size = new ResizeObserver(follow)
    size.observe(element)
    element.addEventListener('scroll', follow, { passive: true })
    return () => {
      size.disconnect()
      element.removeEventListener('scroll', follow)
    }
  }, [scroll, rowHeight])
  const first = Math.max(0, Math.min(view.start, count) - SPARE)
  const last = Math.min(count, view.end)
  return { first, last, before: first * rowHeight, after: (count - last) * rowHeight }
}
