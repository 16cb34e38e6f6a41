import type { ReactNode } from 'react'
import { BusyButton } from '../BusyButton'
import { Sentence } from '../Sentence'
import { ModalDialog } from './ModalDialog'

type ConfirmDialogProps = {
  open: boolean
  title: string
  message: ReactNode
  confirmLabel: string
  tone?: 'primary' | 'danger'
  busy: boolean
  onConfirm: () => void
  onClose: () => void
}

/** Asks before an action. Closing afterwards is the owner's business. */
export const ConfirmDialog = ({
  message,
  confirmLabel,
  tone = 'primary',
  busy,
  onConfirm,
  ...dialog
}: ConfirmDialogProps) => (
  <ModalDialog
    {...dialog}
    footer={
      <>
        <button type="button" className="k-btn" onClick={dialog.onClose}>
          تراجع
        </button>
        <BusyButton className={`k-btn ${tone}`} busy={busy} onClick={onConfirm} data-autofocus>
          {confirmLabel}
        </BusyButton>
      </>
    }
  >
    <p>
      <Sentence text={message} />
    </p>
  </ModalDialog>
)
