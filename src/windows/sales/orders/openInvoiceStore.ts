import { create } from 'zustand'
import { onWorkplaceChange } from '../../../state/session'

type OpenInvoiceState = { invoiceId: number | null; open: (id: number) => void; clear: () => void }

/** How another window asks the orders window to show one order: set the id, then open the window. */
export const OpenInvoiceStore = create<OpenInvoiceState>()((set) => ({
  invoiceId: null,
  open: (id) => set({ invoiceId: id }),
  clear: () => set({ invoiceId: null }),
}))

// An order of one branch or user is not shown to the next.
onWorkplaceChange(() => OpenInvoiceStore.getState().clear())
