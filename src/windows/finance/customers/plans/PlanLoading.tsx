import type { UseQueryResult } from '@tanstack/react-query'
import { failureMessage } from '../../../../ui/failures'
import { ModalDialog } from '../../../../ui/ModalDialog'

type PlanLoadingProps = { title: string; text: string; read: UseQueryResult<unknown>; onClose: () => void }

/** Stands in for a plan's dialog until its data are there. */
export const PlanLoading = ({ title, text, read, onClose }: PlanLoadingProps) => {
  const error = read.isFetching ? null : read.error
  return (
    <ModalDialog
      open
      title={title}
      onClose={onClose}
      footer={
        <>
          <button type="button" className="k-btn" onClick={onClose}>
            إغلاق
          </button>
          {error && (
            <button type="button" className="k-btn primary" onClick={() => void read.refetch()}>
              إعادة المحاولة
            </button>
          )}
        </>
      }
    >
      {error ? <p role="alert">{failureMessage(error)}</p> : <p role="status">{text}</p>}
    </ModalDialog>
  )
}
