import { type ComponentProps, useState } from 'react'
import { flushSync } from 'react-dom'
import { formatNumber } from '../../format'
import { joinClasses } from '../classes'
import { digitsOf, pasteAs, refuseOtherCharacters, wholeAmountOf } from './digits'
import { selectIfUnchanged } from './selectIfUnchanged'

type NumberInputProps = Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'aria-label' | 'type' | 'ref'> & {
  /** 0 shows as an empty field. */
  value: number
  onChange: (value: number) => void
  label: string
}

/** Money and quantities in whole numbers: grouped at rest, plain digits while edited. */
export function NumberInput({ value, onChange, label, className, placeholder = '0', ...input }: NumberInputProps) {
  /** What the user is typing; null without the focus. */
  const [draft, setDraft] = useState<string | null>(null)
  const [seenValue, setSeenValue] = useState(value)
  if (value !== seenValue) {
    setSeenValue(value)
    // Changed by somebody else while the user is in the field: what he typed is no longer what will be sent.
    if (draft !== null && Number(draft) !== value) setDraft(digitsToEdit(value))
  }
  return (
    <input
      // Fifteen digits are the most that a number holds exactly.
      maxLength={15}
      {...input}
      ref={refuseOtherCharacters}
      className={joinClasses('k-input num', className)}
      inputMode="numeric"
      autoComplete="off"
      aria-label={label}
      placeholder={placeholder}
      value={draft ?? (value === 0 ? '' : formatNumber(value))}
      onFocus={(event) => {
        const digits = digitsToEdit(value)
        // Selected at once: the first key may come before the next frame, and would be added to the amount.
        flushSync(() => setDraft(digits))
        event.target.select()
        // And again after a mouse press, which places the caret.
        selectIfUnchanged(event.target, digits)
        input.onFocus?.(event)
      }}
      onChange={(event) => {
        const digits = digitsOf(event.target.value)
        setDraft(digits)
        onChange(Number(digits))
      }}
      onPaste={(event) => pasteAs(event, wholeAmountOf)}
      onBlur={(event) => {
        setDraft(null)
        input.onBlur?.(event)
      }}
    />
  )
}

/** A cost may come with a fraction; only an edit changes it. */
const digitsToEdit = (value: number) => (value === 0 ? '' : String(Math.round(value)))
