import { useMutation, useQueryClient } from '@tanstack/react-query'
import { create } from 'zustand'
import { desktopBridge, isDesktop } from '../../api/bridge'
import { auth } from '../../api/kestav/auth'
import { sessionQueryKey } from '../../api/queryClient'
import { toast } from '../../state/toasts'
import { failureMessage } from '../../ui/writes/failures'
import { signOutCompletely } from './sessionLifecycle'

/** By this key the unsaved-work tracker knows that the running write is the sign-out itself. */
export const signOutKey = ['auth', 'signout']

/**
 * The user has decided to leave, and the server is being told. Until that is over no other answer ends the session: the next
 * user would sign in, and be signed out in his place.
 */
export const SigningOutStore = create(() => ({ isSigningOut: false }))

export function useSignOut() {
  const client = useQueryClient()
  return useMutation({
    mutationKey: signOutKey,
    mutationFn: async () => {
      // The host tells the user why not, or asks about unsaved work.
      if (isDesktop() && !(await desktopBridge().lifecycle.confirmLeave())) return false
      SigningOutStore.setState({ isSigningOut: true })
      await auth.signOut()
      return true
    },
    onSuccess: (left) => {
      if (left) signOutCompletely(client)
    },
    onError: (error) => {
      toast.error(failureMessage(error))
      // The host has dropped his cookies all the same.
      void client.invalidateQueries({ queryKey: sessionQueryKey })
    },
    onSettled: () => SigningOutStore.setState({ isSigningOut: false }),
  })
}
