import { z } from 'zod'
import { storedSettings } from '../../state/storedSettings'

const MAX_RECENT = 6

const texts = z
  .array(z.unknown())
  .transform((entries) => entries.filter((entry): entry is string => typeof entry === 'string'))

/** The launcher's favourite and recent pages: one record a device, whoever signs in. */
export const NavigationStore = storedSettings<{ favorites: string[]; recent: string[] }>(
  'kestav-management:navigation',
  { favorites: [], recent: [] },
  { favorites: texts, recent: texts.transform((ids) => ids.slice(0, MAX_RECENT)) },
)

export function toggleFavorite(id: string) {
  const { favorites, update } = NavigationStore.getState()
  update({ favorites: favorites.includes(id) ? favorites.filter((other) => other !== id) : [...favorites, id] })
}

export function recordVisit(id: string) {
  const { recent, update } = NavigationStore.getState()
  update({ recent: [id, ...recent.filter((other) => other !== id)] })
}
