import { create } from 'zustand'
import type { WindowId } from './windows'

const KEPT_NOTIFICATIONS = 50

/** A place in the HR window. */
export type HrTarget = { tab: string; person_id: number | null; date: string; month: string | null }

export type NotificationItem = {
  id: number
  /** When it happened, in epoch milliseconds. */
  at: number
  tone: 'info' | 'success' | 'warning'
  title: string
  body: string
  /** Sales: what the user has left to do himself. Without a group: news of the connection. */
  group?: 'operations' | 'hr' | 'sales'
  /** Identity across refreshes: a newer item with the same key takes the place of the older one. */
  key?: string
  read?: boolean
  /** The window that a click opens. */
  windowTarget?: WindowId
  /** The order that the orders window shows then. */
  orderId?: number
  /** Where a click leads in the HR window. */
  target?: HrTarget
}
/** An item as the code that refreshes a whole group gives it. */
export type RefreshedNotification = Omit<NotificationItem, 'id' | 'read'>

type NotificationState = {
  /** Newest first, except that a refreshed group stands in front. */
  items: NotificationItem[]
  unread: number
  add: (item: Omit<NotificationItem, 'id' | 'at'>) => void
  markAllRead: () => void
  clear: () => void
  clearOperations: () => void
  /** For another user, or another company. */
  clearSales: () => void
  /** Replaces the keyed items of the group "operations". */
  replaceOperations: (items: RefreshedNotification[]) => void
  /** Replaces every item of the group "hr". */
  replaceHR: (items: RefreshedNotification[]) => void
}

let lastId = 0
const nextId = () => {
  lastId += 1
  return lastId
}

function listed(items: NotificationItem[]) {
  const kept = items.slice(0, KEPT_NOTIFICATIONS)
  return { items: kept, unread: kept.filter((item) => !item.read).length }
}

/** The refreshed items in front, with the id and read flag of the ones they replace; then what is not replaced. */
function refreshed(
  present: NotificationItem[],
  items: RefreshedNotification[],
  isReplaced: (item: NotificationItem) => boolean,
) {
  const replaced = new Map(present.filter((item) => item.key && isReplaced(item)).map((item) => [item.key, item]))
  const inFront = items.map((item): NotificationItem => {
    const older = item.key ? replaced.get(item.key) : undefined
    return { ...item, id: older?.id ?? nextId(), read: older?.read ?? false }
  })
  return listed([...inFront, ...present.filter((item) => !isReplaced(item))])
}

export const NotificationStore = create<NotificationState>()((set, get) => ({
  items: [],
  unread: 0,
  add: (item) => set(({ items }) => listed([{ ...item, id: nextId(), at: Date.now() }, ...items])),
  markAllRead: () => {
    if (get().unread > 0) set(({ items }) => listed(items.map((item) => ({ ...item, read: true }))))
  },
  clear: () => set(listed([])),
  clearOperations: () => set(({ items }) => listed(items.filter((item) => item.group !== 'operations'))),
  clearSales: () => set(({ items }) => listed(items.filter((item) => item.group !== 'sales'))),
  replaceOperations: (items) =>
    set((state) => refreshed(state.items, items, (item) => item.group === 'operations' && Boolean(item.key))),
  replaceHR: (items) => set((state) => refreshed(state.items, items, (item) => item.group === 'hr')),
}))
