import { numberOf, pasteAs } from './digits'

/**
 * A browser's number field takes from "12,5" the number 125, and nothing from Arabic digits. What it reads well is left
 * to it. Returns the way to stop.
 */
export function pasteNumbers(): () => void {
  const paste = (event: ClipboardEvent) => {
    const { target, clipboardData } = event
    if (!(target instanceof HTMLInputElement) || target.type !== 'number') return
    if (Number.isNaN(Number(clipboardData?.getData('text/plain')))) pasteAs(event, numberOf)
  }
  window.addEventListener('paste', paste, { capture: true })
  return () => window.removeEventListener('paste', paste, { capture: true })
}
