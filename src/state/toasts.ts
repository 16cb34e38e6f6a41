import { create } from 'zustand'

export type ToastTone = 'success' | 'error' | 'info'
export type Toast = { id: number; tone: ToastTone; message: string }

const VISIBLE_TOASTS = 4
const TOAST_MS = 4_200
/** A pointer that merely lies there keeps no toast for ever over what is beneath. */
const HELD_MS = 20_000

type ToastState = {
  /** Oldest first. */
  toasts: Toast[]
  push: (tone: ToastTone, message: string) => number
  dismiss: (id: number) => void
  /** While held, a toast stays longer; released, it has its whole time again. */
  hold: (id: number, held: boolean) => void
}

let lastId = 0
const timers = new Map<number, ReturnType<typeof setTimeout>>()

export const ToastStore = create<ToastState>()((set, get) => ({
  toasts: [],
  push: (tone, message) => {
    lastId += 1
    const id = lastId
    set(({ toasts }) => ({ toasts: [...toasts, { id, tone, message }].slice(-VISIBLE_TOASTS) }))
    get().hold(id, false)
    return id
  },
  dismiss: (id) => {
    clearTimeout(timers.get(id))
    timers.delete(id)
    if (get().toasts.some((toast) => toast.id === id)) {
      set(({ toasts }) => ({ toasts: toasts.filter((toast) => toast.id !== id) }))
    }
  },
  hold: (id, held) => {
    clearTimeout(timers.get(id))
    timers.set(
      id,
      setTimeout(() => get().dismiss(id), held ? HELD_MS : TOAST_MS),
    )
  },
}))

export const toast = {
  success: (message: string) => ToastStore.getState().push('success', message),
  error: (message: string) => ToastStore.getState().push('error', message),
  info: (message: string) => ToastStore.getState().push('info', message),
}
