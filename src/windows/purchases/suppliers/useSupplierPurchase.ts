import { useState } from 'react'
import type { Supplier } from '../../../api/kestav/suppliers'
import { WindowStore } from '../../../state/windows'
import { PurchaseDraftStore } from '../purchaseDraftStore'

const showEditor = () => {
  PurchaseDraftStore.getState().setOpen(true)
  WindowStore.getState().open('purchases')
}

/** Starts a purchase invoice for a supplier, or goes on with his. Another supplier's is replaced only after a question. */
export function useSupplierPurchase() {
  const [asked, setAsked] = useState<Supplier | null>(null)

  function begin({ id, name }: Supplier) {
    setAsked(null)
    const { saving, reset, patch } = PurchaseDraftStore.getState()
    // What is on its way empties the draft when it arrives.
    if (!saving) {
      reset()
      patch({ supplier: { id, name } })
    }
    showEditor()
  }
  function start(supplier: Supplier) {
    const draft = PurchaseDraftStore.getState()
    if (draft.saving || draft.supplier?.id === supplier.id) showEditor()
    else if (draft.lines.length > 0 || draft.supplier) setAsked(supplier)
    else begin(supplier)
  }
  return { start, asked, confirm: () => asked && begin(asked), decline: () => setAsked(null) }
}
