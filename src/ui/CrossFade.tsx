import { type ReactNode, useEffect, useRef, useState } from 'react'
import { joinClasses } from './classes'
import { useStable } from './useStable'

type CrossFadeProps<View extends string> = { view: View; className: string; children: (shown: View) => ReactNode }

/** One view at a time: the old one fades out completely before the next one comes. The first is there at once. */
export function CrossFade<View extends string>({ view, className, children }: CrossFadeProps<View>) {
  const element = useRef<HTMLDivElement>(null)
  const [shown, setShown] = useState({ view, isFirst: true })
  const leaving = shown.view !== view
  const showNext = useStable(() => setShown({ view, isFirst: false }))
  useEffect(() => {
    if (!leaving) return
    const animations = element.current?.getAnimations() ?? []
    void Promise.allSettled(animations.map(({ finished }) => finished)).then(showNext)
  }, [leaving, showNext])
  return (
    <div
      key={shown.view}
      ref={element}
      className={joinClasses(className, leaving ? 'leaving' : !shown.isFirst && 'entering')}
    >
      {children(shown.view)}
    </div>
  )
}
