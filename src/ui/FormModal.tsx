import { SquarePen, X } from 'lucide-react'
import { type ReactNode, useEffect, useId, useRef, useState } from 'react'
import type { Icon } from '../shell/icon'
import { joinClasses } from './classes'
import { isVisible, tabStops } from './focusable'
import { IconButton } from './IconButton'
import { type KeyAnswer, useKeyLayer } from './keyLayers'
import { Overlay } from './Overlay'
import { Scrim } from './Scrim'

type FormModalProps = {
  title: string
  /** While busy nothing closes the form. */
  busy: boolean
  onClose: () => void
  /** The fields: they stand in a grid of two columns when wide; `full` spans it. */
  children: ReactNode
  wide?: boolean
  placement?: 'center' | 'right'
  icon?: Icon
  /** Makes the content a form: called for its submit button and for Enter in a field. */
  onSubmit?: () => void
  /** The buttons, which stay in view while the fields scroll. */
  footer?: ReactNode
}

/** The dialog in which forms are filled in. It is shown for as long as its owner keeps it. */
export function FormModal({
  title,
  busy,
  onClose,
  children,
  wide = false,
  placement = 'center',
  icon: TitleIcon = SquarePen,
  onSubmit,
  footer,
}: FormModalProps) {
  const dialog = useRef<HTMLDivElement>(null)
  const titleId = useId()
  const close = () => !busy && onClose()
  useKeyLayer('dialog', true, (event) => {
    if (event.key === 'Escape') {
      close()
      return 'taken'
    }
    return event.key === 'Tab' ? keepTabInside(event, dialog.current) : 'page'
  })
  useFocusInside(dialog)
  const content = (
    <>
      <div className="body">{children}</div>
      {footer && <footer>{footer}</footer>}
    </>
  )
  return (
    <Overlay>
      <Scrim onPress={close} className={placement === 'right' && 'side'}>
        <div
          ref={dialog}
          role="dialog"
          aria-modal="true"
          aria-labelledby={titleId}
          tabIndex={-1}
          data-kestav-modal="supplier"
          className={joinClasses('k-dialog k-form form', wide && 'wide', placement === 'right' && 'side')}
        >
          <header>
            <span className="k-tile">
              <TitleIcon className="i" />
            </span>
            <h2 id={titleId} className="k-grow">
              {title}
            </h2>
            <IconButton label="إغلاق النموذج" disabled={busy} onClick={onClose}>
              <X className="i" />
            </IconButton>
          </header>
          {onSubmit ? (
            <form
              onSubmit={(event) => {
                event.preventDefault()
                if (!busy) onSubmit()
              }}
            >
              {content}
            </form>
          ) : (
            content
          )}
        </div>
      </Scrim>
    </Overlay>
  )
}

function keepTabInside(event: KeyboardEvent, dialog: HTMLElement | null): KeyAnswer {
  const stops = dialog ? tabStops(dialog) : []
  const focused = document.activeElement
  const leaves = focused === stops.at(event.shiftKey ? 0 : -1) || !dialog?.contains(focused) || focused === dialog
  if (!leaves) return 'page'
  stops.at(event.shiftKey ? -1 : 0)?.focus()
  return 'taken'
}

/** Moves the focus to the first field, and back to where it was when the form goes. */
function useFocusInside(dialog: React.RefObject<HTMLElement | null>) {
  const [before] = useState(() => document.activeElement as HTMLElement | null)
  useEffect(() => {
    const frame = requestAnimationFrame(() => {
      const inputs = [...(dialog.current?.querySelectorAll<HTMLElement>('input:enabled') ?? [])]
      const first = inputs.find(isVisible) ?? dialog.current
      first?.focus()
    })
    return () => {
      cancelAnimationFrame(frame)
      before?.focus({ preventScroll: true })
    }
  }, [dialog, before])
}
