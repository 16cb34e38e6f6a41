import type { UseQueryResult } from '@tanstack/react-query'
import { FailureNote } from '../writes/FailureNote'
import { ModalDialog } from './ModalDialog'

type ReadDialogProps = { title: string; text: string; read: UseQueryResult<unknown>; onClose: () => void }

/** Stands in for a dialog until what it works on has been read. */
export const ReadDialog = ({ title, text, read, onClose }: ReadDialogProps) => (
  <ModalDialog
    open
    title={title}
    onClose={onClose}
    footer={
      <button type="button" className="k-btn" onClick={onClose}>
        إغلاق
      </button>
    }
  >
    {read.error ? <FailureNote error={read.error} /> : <p role="status">{text}</p>}
  </ModalDialog>
)
