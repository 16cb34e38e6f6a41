import type { ClipboardEvent } from 'react'
import { forgetScans } from './forgetScans'

export const digitsOf = (text: string): string => text.replace(/[^0-9]/g, '')

/** Arabic and Persian digits as Latin ones; all else stays. */
export const latinDigits = (text: string): string =>
  text.replace(/[\u0660-\u0669\u06f0-\u06f9]/g, (digit) => String(digit.charCodeAt(0) % 16))

/** The whole amount in a copied text: "1,250.00 د.ع" is 1250. */
export const wholeAmountOf = (text: string): string => digitsOf(text.replace(/[.,]\d{1,2}(?=\D*$)/, ''))

/**
 * For a field of digits: an edit that brings only other characters changes nothing. Letting it through would replace
 * a selected amount by nothing. Nor does a scanned code.
 */
export function refuseOtherCharacters(input: HTMLInputElement | null) {
  if (!input) return
  const refuse = (event: InputEvent) => {
    if (event.data && !digitsOf(event.data)) event.preventDefault()
  }
  input.addEventListener('beforeinput', refuse)
  const remember = forgetScans(input)
  return () => {
    input.removeEventListener('beforeinput', refuse)
    remember?.()
  }
}

/** Pastes what `read` makes of the copied text; nothing when that is empty. */
export function pasteAs(event: ClipboardEvent<HTMLInputElement>, read: (text: string) => string): void {
  event.preventDefault()
  const text = read(event.clipboardData.getData('text/plain'))
  // The one way to insert text that the user can undo.
  if (text) document.execCommand('insertText', false, text)
}
