import { CircleAlert, CircleCheck, Info, X } from 'lucide-react'
import { type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { KEEP_CLEAR, selectorOf } from '../../marks'
import { type Toast, ToastStore, type ToastTone } from '../../state/toasts'
import { joinClasses } from '../../ui/classes'
import { isVisible } from '../../ui/dialogs/focusable'
import { IconButton } from '../../ui/IconButton'
import type { Icon } from '../../ui/icon'
import { Presence, useLeaving } from '../../ui/Presence'
import { Sentence } from '../../ui/Sentence'
import { toastBottom } from './toastPlace'

const ToastToneStyles: Record<ToastTone, { icon: Icon; color: string }> = {
  success: { icon: CircleCheck, color: 't-success' },
  error: { icon: CircleAlert, color: 't-danger' },
  info: { icon: Info, color: 't-azure' },
}
/** Enough for the toasts that stand and those that are on their way out. */
const KEPT = 12

export function ToastViewport() {
  const toasts = ToastStore((s) => s.toasts)
  const [drawn, setDrawn] = useState(toasts)
  const added = toasts.filter((toast) => !drawn.includes(toast))
  if (added.length > 0) setDrawn([...drawn, ...added].slice(-KEPT))
  const column = useRef<HTMLDivElement>(null)
  useFreePlace(column, toasts.length > 0)
  return (
    <div ref={column} className="k-toasts" aria-live="polite">
      {drawn.map((toast) => (
        <Presence key={toast.id} open={toasts.includes(toast)}>
          <ToastMessage toast={toast} />
        </Presence>
      ))}
    </div>
  )
}

const LOOK_EVERY_MS = 150
/** Below each toast, in pixels. */
const GAP = 8

/** A drawer may open, and a window close, while a toast stands. */
function useFreePlace(column: RefObject<HTMLElement | null>, isShown: boolean) {
  useLayoutEffect(() => {
    const { current } = column
    if (!isShown || !current) return
    function place(toasts: HTMLElement, isFirst = false) {
      const controls = [...document.querySelectorAll(selectorOf(KEEP_CLEAR))].filter(isVisible)
      const boxes = controls.map((control) => control.getBoundingClientRect())
      const { left, right } = toasts.getBoundingClientRect()
      // As they will stand: a toast that has just come is still without height.
      const heights = [...toasts.querySelectorAll('.place:not(.leaving) > *')].map((toast) => toast.scrollHeight + GAP)
      const height = heights.reduce((sum, one) => sum + one, 0)
      const bottom = toastBottom(boxes, { left, right, height }, innerHeight)
      // The first toast begins at its place: on the way there it would pass over a button that is just being pressed.
      Object.assign(toasts.style, { transition: isFirst ? 'none' : '', bottom: `${bottom}px` })
      // Later ones can't help passing over it, but they leave the press to it.
      toasts.toggleAttribute('data-moving', toasts.getAnimations().length > 0)
    }
    place(current, true)
    const timer = setInterval(() => place(current), LOOK_EVERY_MS)
    return () => clearInterval(timer)
  }, [column, isShown])
}

function ToastMessage({ toast: { id, tone, message } }: { toast: Toast }) {
  const place = useRef<HTMLDivElement>(null)
  const leaving = useLeaving(place)
  const { icon: ToneIcon, color } = ToastToneStyles[tone]
  return (
    // The place opens and closes, so that the other toasts move on without a jump.
    <div ref={place} className={joinClasses('place', leaving && 'leaving')} inert={leaving}>
      <div
        className="k-toast"
        role={tone === 'error' ? 'alert' : 'status'}
        onPointerEnter={() => ToastStore.getState().hold(id, true)}
        onPointerLeave={() => ToastStore.getState().hold(id, false)}
      >
        <ToneIcon className={`i ${color}`} />
        <p>
          <Sentence text={message} />
        </p>
        <IconButton size="small" label="إخفاء" onClick={() => ToastStore.getState().dismiss(id)}>
          <X className="i s" />
        </IconButton>
      </div>
    </div>
  )
}
