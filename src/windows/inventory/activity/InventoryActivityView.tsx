import { UnbuiltWindow } from '../../UnbuiltWindow'
import type { StockDocumentKind } from '../targets'

export type InventoryActivityViewProps = {
  /** The signed-in context; it belongs into every cache key. */
  scope: string
  /** Whether the products window is the active one. */
  active: boolean
  /** Limits the log to one product. */
  productId?: number
  onClearProduct: () => void
  /** Asks for the product's card. */
  onProduct: (productId: number) => void
  /** Asks for a count session. */
  onAudit: (sessionId: number) => void
  onStockDocument?: (document: StockDocumentKind, id: number) => void
}

export const InventoryActivityView = (_props: InventoryActivityViewProps) => <UnbuiltWindow />
