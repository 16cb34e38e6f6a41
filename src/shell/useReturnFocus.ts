import { useEffect, useState } from 'react'

/** When an overlay leaves with the focus in it, the user goes on from where they were before it opened. */
export function useReturnFocus(leaving: boolean) {
  const [before] = useState(() => document.activeElement)
  useEffect(() => {
    if (!leaving || !(before instanceof HTMLElement)) return
    if (!document.activeElement || document.activeElement === document.body) before.focus({ preventScroll: true })
  }, [leaving, before])
}
