import { CircleAlert, CircleCheck, Info, X } from 'lucide-react'
import { type RefObject, useLayoutEffect, useRef, useState } from 'react'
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

/** A drawer may open, and a window close, while a toast stands. */
function useFreePlace(column: RefObject<HTMLElement | null>, isShown: boolean) {
  useLayoutEffect(() => {
    if (!isShown) return
    function place() {
      if (!column.current) return
      const controls = [...document.querySelectorAll('[data-keep-clear]')].filter(isVisible)
      const boxes = controls.map((control) => control.getBoundingClientRect())
      const bottom = toastBottom(boxes, column.current.getBoundingClientRect(), innerHeight)
      column.current.style.bottom = `${bottom}px`
    }
    place()
    const timer = setInterval(place, LOOK_EVERY_MS)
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
