import { create } from 'zustand'

export type ToastTone = 'success' | 'error' | 'info'
export type Toast = { id: number; tone: ToastTone; message: string }

const VISIBLE_TOASTS = 4
const TOAST_MS = 4_200

type ToastState = {
  /** Oldest first. */
  toasts: Toast[]
  push: (tone: ToastTone, message: string) => number
  dismiss: (id: number) => void
}

let lastId = 0

export const ToastStore = create<ToastState>()((set, get) => ({
  toasts: [],
  push: (tone, message) => {
    lastId += 1
    const id = lastId
    set(({ toasts }) => ({ toasts: [...toasts, { id, tone, message }].slice(-VISIBLE_TOASTS) }))
    setTimeout(() => get().dismiss(id), TOAST_MS)
    return id
  },
  dismiss: (id) => {
    if (get().toasts.some((toast) => toast.id === id)) {
      set(({ toasts }) => ({ toasts: toasts.filter((toast) => toast.id !== id) }))
    }
  },
}))

export const toast = {
  success: (message: string) => ToastStore.getState().push('success', message),
  error: (message: string) => ToastStore.getState().push('error', message),
  info: (message: string) => ToastStore.getState().push('info', message),
}
