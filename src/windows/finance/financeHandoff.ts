import { create } from 'zustand'
import { onWorkplaceChange } from '../../state/session'

/** A document of a customer for which a receipt is to be filled in. */
export type CollectionRequest = {
  customerId: number
  customerName: string
  branchId: number | null
  /** The invoice or the debt. */
  invoiceId: number
  documentKind: 'invoice' | 'credit_plan'
  /** In whole dinars. */
  remaining: number
}

type FinanceHandoff = {
  collection: CollectionRequest | null
  voucherId: number | null
  showVoucher: (id: number) => void
  collect: (request: CollectionRequest) => void
  clear: () => void
}

/** How another window asks the finance window for a voucher or a collection: hand it over, then open the window. */
export const FinanceHandoffStore = create<FinanceHandoff>()((set) => ({
  collection: null,
  voucherId: null,
  showVoucher: (voucherId) => set({ voucherId, collection: null }),
  collect: (collection) => set({ collection, voucherId: null }),
  clear: () => set({ collection: null, voucherId: null }),
}))

// What one user or branch asked for is not shown to the next.
onWorkplaceChange(() => FinanceHandoffStore.getState().clear())
