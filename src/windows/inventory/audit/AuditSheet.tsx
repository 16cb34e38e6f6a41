import { X } from 'lucide-react'
import { type ReactNode, type RefObject, useEffect, useId, useRef } from 'react'
import { joinClasses } from '../../../ui/classes'
import { tabStops } from '../../../ui/focusable'
import { IconButton } from '../../../ui/IconButton'
import { type KeyAnswer, useKeyLayer } from '../../../ui/keyLayers'
import { Overlay } from '../../../ui/Overlay'
import { LEAVING, Presence, useLeaving } from '../../../ui/Presence'
import { useReturnFocus } from '../../../ui/returnFocus'
import './audit.css'

type SheetContent = { title: string; onClose: () => void; children: ReactNode; footer?: ReactNode }

/** One task of the stocktaking, at the side of the page; on a narrow page it rises from the bottom. */
export const AuditSheet = ({ open, ...content }: SheetContent & { open: boolean }) => (
  <Presence open={open}>
    <OpenSheet {...content} />
  </Presence>
)

function OpenSheet({ title, onClose, children, footer }: SheetContent) {
  const scrim = useRef<HTMLDivElement>(null)
  const sheet = useRef<HTMLDivElement>(null)
  const titleId = useId()
  const leaving = useLeaving(scrim)
  useKeyLayer('dialog', !leaving, (event) => {
    if (event.key === 'Escape') {
      onClose()
      return 'taken'
    }
    return event.key === 'Tab' ? keepTabInside(event, sheet) : 'page'
  })
  const remember = useReturnFocus(scrim, leaving)
  useEffect(() => {
    const frame = requestAnimationFrame(() => {
      remember()
      // On a busy page the user may be at work by now.
      if (!sheet.current?.contains(document.activeElement)) sheet.current?.focus()
    })
    return () => cancelAnimationFrame(frame)
  }, [remember])
  return (
    <Overlay>
      <div
        ref={scrim}
        dir="rtl"
        className={joinClasses('k-scrim audit-scrim', leaving && 'leaving')}
        {...(leaving && LEAVING)}
      >
        <button type="button" className="backdrop" tabIndex={-1} aria-label="إغلاق لوحة الجرد" onClick={onClose} />
        <div
          ref={sheet}
          className="k-dialog audit-sheet"
          tabIndex={-1}
          {...(!leaving && { role: 'dialog', 'aria-modal': true, 'aria-labelledby': titleId })}
        >
          <header>
            <h2 id={titleId} className="k-grow">
              {title}
            </h2>
            <IconButton label="إغلاق التفاصيل" onClick={onClose}>
              <X className="i" />
            </IconButton>
          </header>
          <div className="body">{children}</div>
          {footer && <footer>{footer}</footer>}
        </div>
      </div>
    </Overlay>
  )
}

function keepTabInside(event: KeyboardEvent, { current: sheet }: RefObject<HTMLElement | null>): KeyAnswer {
  const stops = sheet ? tabStops(sheet) : []
  const focused = document.activeElement
  const isInside = focused !== sheet && sheet?.contains(focused)
  if (isInside && focused !== stops.at(event.shiftKey ? 0 : -1)) return 'page'
  ;(stops.at(event.shiftKey ? -1 : 0) ?? sheet)?.focus()
  return 'taken'
}
