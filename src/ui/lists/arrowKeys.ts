type Steps = Partial<Record<string, number>>

export const UP_AND_DOWN: Steps = { ArrowDown: 1, ArrowUp: -1 }
/** The interface runs from right to left: the left arrow leads on. */
export const LEFT_AND_RIGHT: Steps = { ArrowLeft: 1, ArrowRight: -1 }
export const ALL_ARROWS: Steps = { ...UP_AND_DOWN, ...LEFT_AND_RIGHT }

/** The item that a key leads to from the current one, round at both ends; none for any other key. */
export function itemByArrow<Item>(key: string, steps: Steps, items: readonly Item[], current: Item): Item | undefined {
  const step = steps[key]
  if (step === undefined) return undefined
  const from = items.indexOf(current)
  const to = from < 0 && step < 0 ? items.length - 1 : from + step
  return items[(to + items.length) % items.length]
}
