import { useState, useSyncExternalStore } from 'react'

const tall = window.matchMedia('(min-height: 801px)')
function onHeight(changed: () => void) {
  tall.addEventListener('change', changed)
  return () => tall.removeEventListener('change', changed)
}

/** Low windows keep their room for the list, until the user wants it otherwise. */
export function useSummaryShown() {
  const isTall = useSyncExternalStore(onHeight, () => tall.matches)
  const [chosen, setChosen] = useState<boolean | null>(null)
  const shown = chosen ?? isTall
  return { shown, toggle: () => setChosen(!shown) }
}
