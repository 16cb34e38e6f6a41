import type { LocalSaleResult, PosSale, SupplierDraft, SupplierDraftResult } from '../shared/offline'
import type { OfflineEngine } from './offlineEngine'
import type { PosReceipt } from './posReceipt'

export async function savePosSale(_engine: OfflineEngine, _id: string, _sale: PosSale): Promise<LocalSaleResult> {
  throw new Error('not built yet')
}
export async function posReceipt(_engine: OfflineEngine, _id: string): Promise<PosReceipt> {
  throw new Error('not built yet')
}
export async function saveSupplierDraft(_engine: OfflineEngine, _draft: SupplierDraft): Promise<SupplierDraftResult> {
  throw new Error('not built yet')
}
