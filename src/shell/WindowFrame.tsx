import { memo, useRef, useState } from 'react'
import { MotionPreferenceStore } from '../state/motionPreference'
import { type WindowId, WindowStore } from '../state/windows'
import { joinClasses } from '../ui/classes'
import { WindowHeader } from './WindowHeader'
import { useWindowMorph } from './windowMorph'
import { WindowRegistry } from './windowRegistry'
import { WindowScreen } from './windowScreens'

type WindowFrameProps = { id: WindowId; open: boolean; stage: HTMLElement | null }

/** One window. It stays mounted when it closes, and with it everything that its screen holds. */
export const WindowFrame = memo(function WindowFrame({ id, open, stage }: WindowFrameProps) {
  const definition = WindowRegistry[id]
  const expanded = WindowStore((s) => s.expanded)
  const motion = MotionPreferenceStore((s) => s.motion)
  const [gone, setGone] = useState(!open)
  if (open && gone) setGone(false)
  const shell = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  useWindowMorph({ shell, content, open, context: { id, stage }, motion, onClosed: () => setGone(true) })

  return (
    <section
      role="dialog"
      aria-label={definition.title}
      className={joinClasses('k-frame', expanded && 'expanded')}
      data-window={id}
      data-state={open ? 'open' : gone ? 'closed' : 'closing'}
      data-accent={definition.accent}
      // At once, not when the animation ends: keys must not go on into a field that is on its way out.
      aria-hidden={!open}
      inert={!open}
    >
      <div ref={shell} className="shell" />
      <div ref={content} className="content">
        <WindowHeader definition={definition} />
        <WindowScreen id={id} />
      </div>
    </section>
  )
})
