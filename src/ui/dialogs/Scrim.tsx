import type { ReactNode, Ref } from 'react'
import { joinClasses } from '../classes'
import { useOwnPresses } from '../keys/useOwnPresses'
import { LEAVING } from '../Presence'

type ScrimProps = {
  ref?: Ref<HTMLDivElement>
  leaving?: boolean
  onPress: () => void
  className?: string | false
  children: ReactNode
}

/** The dimmed page behind a dialog. A press on it, not one that began in the dialog, asks to close. */
export function Scrim({ ref, leaving = false, onPress, className, children }: ScrimProps) {
  const ownPresses = useOwnPresses()
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard closes with Escape
    <div
      ref={ref}
      role="presentation"
      dir="rtl"
      className={joinClasses('k-scrim', leaving && 'leaving', className)}
      {...(leaving && LEAVING)}
      {...ownPresses}
      onMouseDown={(event) => {
        if (event.target !== event.currentTarget) return
        // Otherwise the press would take the focus that the closing dialog has just given back.
        event.preventDefault()
        onPress()
      }}
    >
      {children}
    </div>
  )
}
