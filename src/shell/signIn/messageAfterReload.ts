import { useEffect } from 'react'
import { NotificationStore } from '../../state/notifications'
import { toast } from '../../state/toasts'

const KEY = 'kestav-management:after-reload'

type Message = { title: string; body: string }

/** For what the user has to read although the page is about to load anew. */
export const sayAfterReload = (message: Message): void => sessionStorage.setItem(KEY, JSON.stringify(message))

export function useMessageAfterReload() {
  useEffect(() => {
    const stored = sessionStorage.getItem(KEY)
    if (!stored) return
    sessionStorage.removeItem(KEY)
    const { title, body } = JSON.parse(stored) as Message
    toast.success(`${title} ${body}`)
    // It asks for something: it must still be there when the toast has gone.
    NotificationStore.getState().add({ tone: 'success', title, body })
  }, [])
}
