import { X } from 'lucide-react'
import { type ReactNode, useId, useRef } from 'react'
import { joinClasses } from '../../../ui/classes'
import { Overlay } from '../../../ui/dialogs/Overlay'
import { useModalFocus } from '../../../ui/dialogs/useModalFocus'
import { IconButton } from '../../../ui/IconButton'
import { useKeyLayer } from '../../../ui/keys/keyLayers'
import { useOwnPresses } from '../../../ui/keys/useOwnPresses'
import { LEAVING, Presence, useLeaving } from '../../../ui/Presence'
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
  const ownPresses = useOwnPresses()
  const keepInside = useModalFocus(sheet, { leaving })
  useKeyLayer('dialog', !leaving, (event) => {
    if (event.key === 'Escape') {
      onClose()
      return 'taken'
    }
    return keepInside(event)
  })
  return (
    <Overlay>
      <div
        ref={scrim}
        dir="rtl"
        className={joinClasses('k-scrim audit-scrim', leaving && 'leaving')}
        {...ownPresses}
        {...(leaving && LEAVING)}
      >
        <button
          type="button"
          className="backdrop"
          tabIndex={-1}
          aria-label="إغلاق لوحة الجرد"
          // Otherwise the press would take the focus that the closing sheet has just given back.
          onMouseDown={(event) => event.preventDefault()}
          onClick={onClose}
        />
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
