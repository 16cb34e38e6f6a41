import { create } from 'zustand'
import { SessionStore } from '../../../state/session'

type OpenInvoiceState = { invoiceId: number | null; open: (id: number) => void; clear: () => void }

/** How another window asks the orders window to show one order: set the id, then open the window. */
export const OpenInvoiceStore = create<OpenInvoiceState>()((set) => ({
  invoiceId: null,
  open: (id) => set({ invoiceId: id }),
  clear: () => set({ invoiceId: null }),
}))

const identity = () => {
  const { session } = SessionStore.getState()
  return session ? [session.tenant.slug, session.user.id, session.branch?.id ?? 'all'].join(':') : ''
}

// An order of one branch or user is not shown to the next.
let current = identity()
SessionStore.subscribe(() => {
  const next = identity()
  if (next !== current) OpenInvoiceStore.getState().clear()
  current = next
})
