import type { OfflineStatus, PosSale, StockStatus, SupplierDraft } from '../shared/offline'
import type { ReserveStockItem } from '../shared/stock'
import type { ContextProvider, Sender } from './offlineContext'
import type { OfflineDatabase } from './offlineDatabase'
import type { OfflineEngine } from './offlineEngine'

/** Stock that the server has set aside for this device. */
export class OfflineStock {
  constructor(
    readonly store: OfflineDatabase,
    readonly context: ContextProvider,
    readonly sender: Sender,
  ) {}

  status(): StockStatus {
    return { rows: [], pendingRequest: false, busy: false, error: null }
  }

  /** Takes a sale's quantities and gives its local receipt number. Only inside a store write. */
  consume(_scope: string, _operation: string, _sale: PosSale | SupplierDraft): string {
    throw new Error('not built yet')
  }
}

export async function manageStock(
  engine: OfflineEngine,
  _kind: 'reserve' | 'return' | 'resume',
  _items?: ReserveStockItem[],
): Promise<OfflineStatus> {
  return engine.status()
}

export async function reconcileQuota(engine: OfflineEngine): Promise<OfflineStatus> {
  return engine.status()
}
