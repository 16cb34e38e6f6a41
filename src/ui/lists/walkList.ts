import type { KeyboardEvent } from 'react'

type Walk<Option> = {
  options: readonly Option[]
  current: Option | undefined
  onMove: (option: Option) => void
  onChoose: (option: Option) => void
  /** Home and End belong to the text while the user types one. */
  homeAndEnd?: boolean
}

/** The keys of a list of options whose text field keeps the focus. Tells whether the key was one of them. */
export function walkList<Option>(event: KeyboardEvent, walk: Walk<Option>): boolean {
  const { options, current, onMove, onChoose, homeAndEnd = true } = walk
  if (event.nativeEvent.isComposing || event.defaultPrevented) return false
  const last = options.length - 1
  const at = current === undefined ? -1 : options.indexOf(current)
  const places: Partial<Record<string, number>> = {
    ArrowDown: Math.min(at + 1, last),
    ArrowUp: Math.max(at - 1, 0),
    ...(homeAndEnd && { Home: 0, End: last }),
  }
  const place = places[event.key]
  if (place === undefined && event.key !== 'Enter') return false
  event.preventDefault()
  // Held since it opened the list, it would choose the first entry.
  if (event.key === 'Enter' && event.repeat) return true
  const next = place === undefined ? current : options[place]
  if (next !== undefined) (event.key === 'Enter' ? onChoose : onMove)(next)
  return true
}
