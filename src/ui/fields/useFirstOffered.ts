import { useState } from 'react'

/**
 * A choice from a list that may be read anew meanwhile. It begins with the preset, which may come late, and stays with
 * that one: money and goods must not go to somebody else because the list has changed.
 */
export function useFirstOffered<Entry extends { id: number }>(
  entries: readonly Entry[],
  preset = entries[0],
  first?: number,
) {
  const [id, choose] = useState(first)
  if (id === undefined && preset) choose(preset.id)
  /** Nothing once it is not offered any more. */
  const entry = entries.find((offered) => offered.id === id)
  return { id, entry, choose, isGone: id !== undefined && !entry }
}
