import type { MouseEvent } from 'react'

/**
 * For `onClick` of a button that takes the place of another one once that has done its work, where the second press of a
 * double click was meant for the first button, and of one that opens and closes something, which would close it again.
 */
export const pressedOnce = (press: () => void) => (event: MouseEvent) => {
  if (event.detail < 2) press()
}
