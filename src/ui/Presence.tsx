import { createContext, type ReactNode, type RefObject, use, useEffect, useState } from 'react'

/** Called by content that is leaving once its animation has ended; null while it is open. */
const RemoveContext = createContext<(() => void) | null>(null)

type Shown = { phase: 'open' | 'leaving' | 'gone'; opening: number; content: ReactNode }

/** Shows its content while open and lets it leave as it last looked. Every opening starts afresh. */
export function Presence({ open, children }: { open: boolean; children: ReactNode }) {
  const [shown, setShown] = useState<Shown>({ phase: 'gone', opening: 0, content: null })
  const { phase, opening, content } = shown
  if (open && (phase !== 'open' || content !== children)) {
    setShown({ phase: 'open', opening: phase === 'open' ? opening : opening + 1, content: children })
  }
  if (!open && phase === 'open') setShown({ ...shown, phase: 'leaving' })
  if (phase === 'gone') return null

  const remove = () => setShown((now) => (now === shown ? { ...now, phase: 'gone', content: null } : now))
  return (
    <RemoveContext key={opening} value={phase === 'leaving' ? remove : null}>
      {content}
    </RemoveContext>
  )
}

/** Content on its way out takes neither clicks nor focus, and is gone for assistive technology. */
export const LEAVING = { inert: true, 'aria-hidden': true } as const

/** Whether the content is on its way out. It is removed when the element's own animation has ended. */
export function useLeaving(element: RefObject<HTMLElement | null>): boolean {
  const remove = use(RemoveContext)
  const leaving = remove !== null
  useEffect(() => {
    if (!remove) return
    const animations = element.current?.getAnimations() ?? []
    void Promise.allSettled(animations.map(({ finished }) => finished)).then(remove)
  }, [element, remove])
  return leaving
}
