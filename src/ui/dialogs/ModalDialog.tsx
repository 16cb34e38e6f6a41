import { type ReactNode, useEffect, useId, useRef } from 'react'
import { useKeyLayer } from '../keys/keyLayers'
import { Presence, useLeaving } from '../Presence'
import { Sentence } from '../Sentence'
import { Overlay } from './Overlay'
import { useReturnFocus } from './returnFocus'
import { Scrim } from './Scrim'

type DialogContent = { title: string; onClose: () => void; children: ReactNode; footer: ReactNode }

/** A small centred question. `onClose` is a request: the owner closes it through `open`. */
export const ModalDialog = ({ open, ...content }: DialogContent & { open: boolean }) => (
  <Presence open={open}>
    <OpenDialog {...content} />
  </Presence>
)

function OpenDialog({ title, onClose, children, footer }: DialogContent) {
  const scrim = useRef<HTMLDivElement>(null)
  const dialog = useRef<HTMLDivElement>(null)
  const titleId = useId()
  const leaving = useLeaving(scrim)
  useKeyLayer('dialog', !leaving, (event) => {
    if (event.key !== 'Escape') return 'page'
    onClose()
    return 'taken'
  })
  const remember = useReturnFocus(scrim, leaving)
  useEffect(() => {
    const marked = () => dialog.current?.querySelector<HTMLElement>('[data-autofocus]')
    function takeFocus() {
      remember()
      const first = marked() ?? dialog.current?.querySelector('button')
      first?.focus()
    }
    // On a busy page the next frame comes after the first digits. A button waits for it: the opening key would press it.
    if (marked() instanceof HTMLInputElement) takeFocus()
    const frame = requestAnimationFrame(takeFocus)
    return () => cancelAnimationFrame(frame)
  }, [remember])
  return (
    <Overlay>
      <Scrim ref={scrim} leaving={leaving} onPress={onClose}>
        <div
          ref={dialog}
          className="k-dialog ask"
          {...(!leaving && { role: 'dialog', 'aria-modal': true, 'aria-labelledby': titleId })}
        >
          <h2 id={titleId}>
            <Sentence text={title} />
          </h2>
          {children}
          <footer>{footer}</footer>
        </div>
      </Scrim>
    </Overlay>
  )
}
