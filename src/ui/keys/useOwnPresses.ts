import { type MouseEvent, useRef } from 'react'

/**
 * For the outermost element of what opens over the page: the second press of a double click on whatever has opened it meets
 * what lies there now, and does nothing.
 */
export function useOwnPresses() {
  const isPressed = useRef(false)
  const stop = (event: MouseEvent) => {
    if (isPressed.current || event.detail < 2) return
    event.preventDefault()
    event.stopPropagation()
  }
  return {
    onMouseDownCapture(event: MouseEvent) {
      if (event.detail < 2) isPressed.current = true
      stop(event)
    },
    onClickCapture: stop,
  }
}
