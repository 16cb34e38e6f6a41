import { useLayoutEffect, useRef } from 'react'
import { type WindowId, WindowStore } from '../../state/windows'
import { WindowNavButton } from './WindowNavButton'

/** The windows that have a button of their own; the highlight slides from one to the next. */
export function WindowNav({ windows }: { windows: WindowId[] }) {
  const active = WindowStore((s) => (s.active && windows.includes(s.active) ? s.active : null))
  const nav = useRef<HTMLElement>(null)
  const highlight = useRef<HTMLSpanElement>(null)
  useLayoutEffect(() => {
    const button = active && nav.current?.querySelector<HTMLElement>(`[data-nav="${active}"]`)
    if (!nav.current || !button) return
    const follow = () => {
      if (highlight.current) highlight.current.style.translate = `${button.offsetLeft}px`
      // In a narrow window the buttons scroll.
      button.scrollIntoView({ block: 'nearest', inline: 'nearest' })
    }
    const size = new ResizeObserver(follow)
    size.observe(nav.current)
    follow()
    return () => size.disconnect()
  }, [active])
  return (
    <nav ref={nav} className="k-nav" aria-label="النوافذ">
      {/* Hidden in between, so that it doesn't come sliding from a window that was closed before. */}
      <span ref={highlight} className="highlight" hidden={!active} />
      {windows.map((id) => (
        <WindowNavButton key={id} id={id} />
      ))}
    </nav>
  )
}
