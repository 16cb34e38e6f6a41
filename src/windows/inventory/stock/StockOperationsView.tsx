import { UnbuiltWindow } from '../../UnbuiltWindow'
import type { StockDocumentTarget } from '../targets'

export type StockOperationsViewProps = {
  /** The signed-in context; it belongs into every cache key. */
  scope: string
  /** Whether the products window is the active one. */
  active: boolean
  serverUrl: string | null
  /** While busy, the products window keeps its tab. */
  onBusyChange: (busy: boolean) => void
  /** Asks for a product's stock activity. */
  onActivity: (productId: number) => void
  initialTarget: StockDocumentTarget | null
}

export const StockOperationsView = (_props: StockOperationsViewProps) => <UnbuiltWindow />
