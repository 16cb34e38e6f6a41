import { useState } from 'react'
import type { OrderDetails } from '../../../api/kestav/orders'
import { ReadDialog } from '../../../ui/dialogs/ReadDialog'
import { OrderQuickEditDialog } from './OrderQuickEditDialog'
import { useOrderDetails } from './queries'

type OrderQuickEditLoaderProps = { orderId: number; onClose: () => void }

export const OrderQuickEditLoader = (props: OrderQuickEditLoaderProps) => <LoadedEdit key={props.orderId} {...props} />

function LoadedEdit({ orderId, onClose }: OrderQuickEditLoaderProps) {
  const read = useOrderDetails(orderId)
  const { data, error, isFetching } = read
  /** Stays as it is while the user works on it. */
  const [copy, setCopy] = useState<OrderDetails | null>(null)
  // Saving sends the whole order: on an old copy it would undo what others have changed since.
  if (!copy && data && !isFetching && !error) setCopy(data)
  if (copy) return <OrderQuickEditDialog details={copy} onClose={onClose} />
  return <ReadDialog title="تحميل تعديل الطلب" text="جارٍ تحميل الطلب…" read={read} onClose={onClose} />
}
