import type { InventoryMovement } from '../../../api/kestav/inventoryActivity'
import { openServerPage } from '../../../api/serverPage'
import { toast } from '../../../state/toasts'
import { WindowStore } from '../../../state/windows'
import { failureMessage } from '../../../ui/writes/failures'
import { PurchaseTargetStore } from '../../purchases/purchaseTargetStore'
import { OpenInvoiceStore } from '../../sales/orders/openInvoiceStore'
import type { StockDocumentKind } from '../targets'

const SOURCE_LABELS: Record<string, string> = {
  invoice: 'فاتورة بيع',
  purchase: 'فاتورة شراء',
  stock_transfer: 'تحويل مخزون',
  inventory_writeoff: 'تلف / عكس تلف',
  inventory_count: 'تسوية جرد',
  direct_stock_change: 'تغيير مباشر',
  database_trigger: 'تغيير ملتقط',
  trade_in: 'استبدال',
  purchase_return: 'مرتجع شراء',
}

type Kind = Pick<InventoryMovement, 'operation_label' | 'source_type' | 'record_kind'>

/** What moved the stock, in the server's own words where it has some. */
export function movementKindLabel({ operation_label, source_type, record_kind }: Kind): string {
  if (operation_label) return operation_label
  if (source_type && Object.hasOwn(SOURCE_LABELS, source_type)) return SOURCE_LABELS[source_type] as string
  return record_kind === 'capture' ? 'تغيير ملتقط' : 'حركة مخزون'
}

/** The ways to documents that belong to other tabs of the products window. */
export type DocumentWays = {
  onAudit: (sessionId: number) => void
  onStockDocument?: (document: StockDocumentKind, id: number) => void
}

export const documentKindOf = ({ document_kind, source_type }: InventoryMovement) => document_kind ?? source_type

/** Shows the document behind a movement where it belongs. */
export function openMovementSource(movement: InventoryMovement, { onAudit, onStockDocument }: DocumentWays): void {
  const id = movement.document_id ?? movement.source_id
  if (!movement.can_open_source || !id) return
  switch (documentKindOf(movement)) {
    case 'invoice':
      OpenInvoiceStore.getState().open(id)
      WindowStore.getState().open('orders')
      break
    case 'inventory_count':
      onAudit(id)
      break
    case 'purchase':
      PurchaseTargetStore.getState().open(id)
      WindowStore.getState().open('purchases')
      break
    case 'stock_transfer':
      if (onStockDocument) onStockDocument('transfers', id)
      else openServerPage(`/inventory/transfers/${id}`).catch((error) => toast.error(failureMessage(error)))
      break
    case 'inventory_writeoff':
      onStockDocument?.('writeoffs', id)
  }
}
