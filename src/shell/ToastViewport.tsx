import { CircleAlert, CircleCheck, Info, X } from 'lucide-react'
import { useRef, useState } from 'react'
import { type Toast, ToastStore, type ToastTone } from '../state/toasts'
import { joinClasses } from '../ui/classes'
import { IconButton } from '../ui/IconButton'
import type { Icon } from '../ui/icon'
import { Presence, useLeaving } from '../ui/Presence'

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
  return (
    <div className="k-toasts" aria-live="polite">
      {drawn.map((toast) => (
        <Presence key={toast.id} open={toasts.includes(toast)}>
          <ToastMessage toast={toast} />
        </Presence>
      ))}
    </div>
  )
}

function ToastMessage({ toast: { id, tone, message } }: { toast: Toast }) {
  const place = useRef<HTMLDivElement>(null)
  const leaving = useLeaving(place)
  const { icon: ToneIcon, color } = ToastToneStyles[tone]
  return (
    // The place opens and closes, so that the other toasts move on without a jump.
    <div ref={place} className={joinClasses('place', leaving && 'leaving')} inert={leaving}>
      <div className="k-toast" role={tone === 'error' ? 'alert' : 'status'}>
        <ToneIcon className={`i ${color}`} />
        <p>{message}</p>
        <IconButton size="small" label="إخفاء" onClick={() => ToastStore.getState().dismiss(id)}>
          <X className="i s" />
        </IconButton>
      </div>
    </div>
  )
}
