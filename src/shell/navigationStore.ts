import { create } from 'zustand'
import { readStored, writeStored } from '../state/storage'

const KEY = 'kestav-management:navigation'
const MAX_RECENT = 6

type Pages = { favorites: string[]; recent: string[] }
type NavigationState = Pages & {
  toggleFavorite(id: string): void
  recordVisit(id: string): void
}

/** The launcher's favourite and recent pages: one record a device, whoever signs in. */
export const NavigationStore = create<NavigationState>()((set, get) => {
  function keep(change: Partial<Pages>) {
    set(change)
    const { favorites, recent } = get()
    writeStored(KEY, { favorites, recent })
  }
  return {
    ...load(),
    toggleFavorite(id) {
      const { favorites } = get()
      keep({ favorites: favorites.includes(id) ? favorites.filter((other) => other !== id) : [...favorites, id] })
    },
    recordVisit(id) {
      keep({ recent: [id, ...get().recent.filter((other) => other !== id)].slice(0, MAX_RECENT) })
    },
  }
})

function load(): Pages {
  const { favorites, recent } = Object(readStored(KEY)) as Record<keyof Pages, unknown>
  return { favorites: texts(favorites), recent: texts(recent).slice(0, MAX_RECENT) }
}

function texts(value: unknown): string[] {
  return Array.isArray(value) ? value.filter((entry) => typeof entry === 'string') : []
}
