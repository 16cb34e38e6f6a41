import { useState } from 'react'
import type { OrderDetails } from '../../../api/kestav/orders'
import { failureMessage } from '../../../ui/failures'
import { ModalDialog } from '../../../ui/ModalDialog'
import { OrderQuickEditDialog } from './OrderQuickEditDialog'
import { useOrderDetails } from './queries'

type OrderQuickEditLoaderProps = { orderId: number; onClose: () => void }

export const OrderQuickEditLoader = (props: OrderQuickEditLoaderProps) => <LoadedEdit key={props.orderId} {...props} />

function LoadedEdit({ orderId, onClose }: OrderQuickEditLoaderProps) {
  const { data, error, isFetching, refetch } = useOrderDetails(orderId)
  /** Stays as it is while the user works on it. */
  const [copy, setCopy] = useState<OrderDetails | null>(null)
  // Saving sends the whole order: on an old copy it would undo what others have changed since.
  if (!copy && data && !isFetching && !error) setCopy(data)
  if (copy) return <OrderQuickEditDialog details={copy} onClose={onClose} />
  const failed = error && !isFetching
  return (
    <ModalDialog
      open
      title="تحميل تعديل الطلب"
      onClose={onClose}
      footer={
        <>
          <button type="button" className="k-btn" onClick={onClose}>
            إغلاق
          </button>
          {failed && (
            <button type="button" className="k-btn primary" onClick={() => void refetch()}>
              إعادة المحاولة
            </button>
          )}
        </>
      }
    >
      {failed ? <p role="alert">{failureMessage(error)}</p> : <p role="status">جارٍ تحميل الطلب…</p>}
    </ModalDialog>
  )
}
