import { useEffect } from 'react'
import { desktopBridge, isDesktop } from '../../api/bridge'
import { WorkspaceStore } from '../../navigation/workspaceStore'
import { CartStore } from '../../state/cart'
import { noteUnanswered } from '../../state/unanswered'
import { PurchaseDraftStore } from '../../windows/purchases/purchaseDraftStore'

/** A purchase may be another user's, whose session has expired. */
function unansweredOf(owner: string) {
  const { unanswered } = PurchaseDraftStore.getState()
  return { sale: CartStore.getState().unconfirmed, purchase: unanswered?.owner === owner ? unanswered : null }
}

/**
 * The sale and the purchase that are on their way, or were never answered, stand on disk, too. After a power cut their user
 * would enter them again: he is asked about them as after any lost answer.
 */
export function useUnansweredNote() {
  // His session may expire before the answer is known, and with it.
  const owner = WorkspaceStore((s) => s.latestIdentity)
  useEffect(() => {
    if (!owner || !isDesktop()) return
    const { unanswered, lines } = PurchaseDraftStore.getState()
    // Who goes on with another user's draft has to know of it. Without one it waits in the note for its own user.
    if (unanswered && unanswered.owner !== owner && lines.length === 0)
      PurchaseDraftStore.setState({ unanswered: null })
    let isOver = false
    let known = unansweredOf(owner)
    function follow() {
      const now = unansweredOf(owner)
      // The next user's sign-in empties the cart, and tells nothing of this sale.
      if (![owner, ''].includes(WorkspaceStore.getState().identity)) return
      if (now.sale === known.sale && now.purchase === known.purchase) return
      known = now
      noteUnanswered(owner, JSON.stringify(now))
    }
    const stops = [CartStore.subscribe(follow), PurchaseDraftStore.subscribe(follow)]
    void desktopBridge()
      .offline.unanswered(owner)
      .then((text) => {
        const left: Partial<typeof known> = JSON.parse(text ?? '{}')
        if (isOver) return
        if (left.sale && !known.sale) CartStore.setState({ unconfirmed: left.sale })
        if (left.purchase && !PurchaseDraftStore.getState().unanswered)
          PurchaseDraftStore.setState({ unanswered: left.purchase })
      })
    return () => {
      isOver = true
      for (const stop of stops) stop()
    }
  }, [owner])
}
