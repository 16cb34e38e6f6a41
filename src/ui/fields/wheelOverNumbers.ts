/**
 * Turned over the number field that has the focus, the wheel would change the number; it is meant to scroll the form.
 * Returns the way to stop.
 */
export function keepWheelFromNumbers(): () => void {
  const leave = ({ target }: Event) => target instanceof HTMLInputElement && target.type === 'number' && target.blur()
  window.addEventListener('wheel', leave, { capture: true, passive: true })
  return () => window.removeEventListener('wheel', leave, { capture: true })
}
