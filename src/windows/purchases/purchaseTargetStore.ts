import { create } from 'zustand'
import { SessionStore, sessionFingerprint } from '../../state/session'

type PurchaseTarget = {
  id: number
  /** Whose request it is: `purchaseTargetScope`. */
  scope: string
}
type PurchaseTargetState = { target: PurchaseTarget | null; open: (id: number) => void; clear: () => void }

/** Equal while the same user works with the same rights in the same branch; empty when nobody is signed in. */
export const purchaseTargetScope = (): string => sessionFingerprint(SessionStore.getState().session)

/** How another window asks the purchases window to show one purchase: set the id, then open the window. */
export const PurchaseTargetStore = create<PurchaseTargetState>()((set) => ({
  target: null,
  open: (id) => set({ target: { id, scope: purchaseTargetScope() } }),
  clear: () => set({ target: null }),
}))

SessionStore.subscribe(() => {
  const { target, clear } = PurchaseTargetStore.getState()
  if (target && target.scope !== purchaseTargetScope()) clear()
})
