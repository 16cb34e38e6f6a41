import { useEffect } from 'react'
import { WorkspaceStore } from '../../navigation/workspaceStore'
import { CartStore } from '../../state/cart'
import { NotificationStore } from '../../state/notifications'

/**
 * Keeps the point-of-sale cart and the notices about its sales with their user: they outlive an expired session, but not the next user's sign-in. In another
 * branch the chosen storage places, and the key of an earlier attempt, mean nothing.
 */
export function useCartOwner() {
  useEffect(() => {
    let owner = { identity: '', scope: '' }
    return WorkspaceStore.subscribe(({ identity, scope }) => {
      if (!scope || scope === owner.scope) return
      if (owner.identity && identity !== owner.identity) {
        CartStore.getState().reset()
        CartStore.setState({ unconfirmed: null })
        NotificationStore.getState().clearSales()
      } else if (owner.scope) {
        const lines = CartStore.getState().lines.map((line) => ({ ...line, storageSource: undefined }))
        CartStore.setState({ lines, submissionToken: null })
      }
      owner = { identity, scope }
    })
  }, [])
}
