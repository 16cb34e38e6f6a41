import { useEffect, useRef } from 'react'
import { WindowRegistry } from '../../navigation/windowRegistry'
import { type WindowId, WindowStore } from '../../state/windows'
import { pressedOnce } from '../../ui/keys/pressedOnce'
import { registerWindowAnchor } from './windowAnchors'

export function WindowNavButton({ id }: { id: WindowId }) {
  const { icon: WindowIcon, navLabel, title, shortcut, accent } = WindowRegistry[id]
  const active = WindowStore((s) => s.active === id)
  const minimized = WindowStore((s) => s.minimized.has(id))
  const button = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    registerWindowAnchor(id, button.current)
    return () => registerWindowAnchor(id, null)
  }, [id])
  return (
    <button
      ref={button}
      type="button"
      className="k-nav-btn"
      data-nav={id}
      data-accent={accent}
      aria-pressed={active}
      title={`${title} (Ctrl+${shortcut})`}
      onClick={pressedOnce(() => WindowStore.getState().toggle(id))}
    >
      <WindowIcon className="i" />
      <span>{navLabel}</span>
      {minimized && !active && <i className="dot" role="img" aria-label="مصغّرة" />}
    </button>
  )
}
