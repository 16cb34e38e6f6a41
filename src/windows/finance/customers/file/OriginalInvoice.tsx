import { usePermission } from '../../../../state/session'
import { openInvoice } from '../handoffs'

/** The way to the orders window, for who may see orders. */
export function OriginalInvoice({ id }: { id: number | null }) {
  const canSee = usePermission('can_see_orders')
  if (!canSee || id === null) return null
  return (
    <button type="button" className="k-btn sm" onClick={() => openInvoice(id)}>
      فتح الفاتورة الأصلية
    </button>
  )
}
