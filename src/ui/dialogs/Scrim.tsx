import { type ReactNode, type Ref, useRef } from 'react'
import { joinClasses } from '../classes'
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
  /** The second press of a double click on whatever has opened the dialog meets what lies there now. */
  const isPressed = useRef(false)
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard closes with Escape
    <div
      ref={ref}
      role="presentation"
      dir="rtl"
      className={joinClasses('k-scrim', leaving && 'leaving', className)}
      {...(leaving && LEAVING)}
      onMouseDownCapture={({ detail }) => {
        if (detail < 2) isPressed.current = true
      }}
      onClickCapture={(event) => {
        if (isPressed.current || event.detail < 2) return
        event.preventDefault()
        event.stopPropagation()
      }}
      onMouseDown={(event) => {
        if (event.target !== event.currentTarget || !isPressed.current) return
        // Otherwise the press would take the focus that the closing dialog has just given back.
        event.preventDefault()
        onPress()
      }}
    >
      {children}
    </div>
  )
}
