import { useEffect } from 'react'
import { create } from 'zustand'
import { type WindowId, WindowStore } from '../state/windows'

/** What a window shows, told to the assistant when the user asks about it. */
export type PageDetails = {
  tab?: string
  search?: string
  filters?: Record<string, unknown>
  record?: { id: number; name: string }
  checked?: { count: number; names: string[] }
  total?: number
}

/** Holds the window that is shown, and only that. */
export const PageDetailsStore = create<{ details: Partial<Record<WindowId, PageDetails>> }>()(() => ({ details: {} }))

const MAX_TEXT = 120

/** Only what says something, and short: it has to fit beside the question. */
function sanitizePageDetails({ tab, search, filters, record, checked, total }: PageDetails): PageDetails {
  const text = search?.trim().slice(0, MAX_TEXT)
  const chosen = Object.entries(filters ?? {}).filter(([, value]) => value !== '' && value !== false && value !== 0)
  return {
    ...(tab && tab !== 'all' && { tab }),
    ...(text && { search: text }),
    ...(chosen.length > 0 && { filters: Object.fromEntries(chosen) }),
    ...(record && { record: { id: record.id, name: record.name.slice(0, MAX_TEXT) } }),
    ...(checked && checked.count > 0 && { checked: { count: checked.count, names: checked.names.slice(0, 5) } }),
    ...(total !== undefined && { total }),
  }
}

export function usePageDetails(id: WindowId, details: PageDetails) {
  const shown = WindowStore((s) => s.active === id)
  const text = JSON.stringify(sanitizePageDetails(details))
  useEffect(() => {
    if (!shown) return
    publish(id, JSON.parse(text))
    return () => publish(id, undefined)
  }, [id, shown, text])
}

const publish = (id: WindowId, details: PageDetails | undefined) =>
  PageDetailsStore.setState((state) => ({ details: { ...state.details, [id]: details } }))
