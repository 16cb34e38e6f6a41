import { useEffect, useState } from 'react'
import { SessionStore } from '../../state/session'
import { PurchaseTargetStore, purchaseTargetScope } from './purchaseTargetStore'
import { usePurchaseSource } from './queries'

type Place = { active: boolean; isEditing: boolean; openId: number | null; onOpen: (id: number) => void }

/** Shows the purchase that another window asked for, once the window is active and its editor closed. */
export function usePurchaseTarget({ active, isEditing, openId, onOpen }: Place) {
  const waiting = PurchaseTargetStore((s) => s.target)
  const [taken, setTaken] = useState(waiting)
  const scope = SessionStore(purchaseTargetScope)
  useEffect(() => {
    if (!active || isEditing || !waiting) return
    setTaken(waiting)
    onOpen(waiting.id)
    PurchaseTargetStore.getState().clear()
  }, [active, isEditing, waiting, onOpen])

  const isShown = taken !== null && taken.scope === scope && taken.id === openId
  const source = usePurchaseSource(taken, active && isShown)
  return { isWaiting: waiting !== null && isEditing, source: isShown ? source : null }
}
