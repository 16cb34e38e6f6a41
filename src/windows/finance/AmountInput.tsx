import { type ComponentProps, useState } from 'react'
import { flushSync } from 'react-dom'
import { formatNumber } from '../../format'
import { joinClasses } from '../../ui/classes'
import { digitsOf, pasteAs, refuseOtherCharacters, wholeAmountOf } from '../../ui/fields/digits'
import { selectIfUnchanged } from '../../ui/fields/selectIfUnchanged'

type AmountInputProps = Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'type' | 'ref'> & {
  /** Digits. The empty text and "0" are not the same. */
  value: string
  onChange: (value: string) => void
}

/** A whole number kept as text: grouped at rest, plain digits while edited. */
export function AmountInput({ value, onChange, className, ...input }: AmountInputProps) {
  const [editing, setEditing] = useState(false)
  return (
    <input
      // Fifteen digits are the most that a number holds exactly.
      maxLength={15}
      autoComplete="off"
      {...input}
      ref={refuseOtherCharacters}
      className={joinClasses('k-input num', className)}
      inputMode="numeric"
      value={editing || value === '' ? value : formatNumber(Number(value))}
      onFocus={({ target }) => {
        // The first key replaces the amount; it may come before the next frame.
        flushSync(() => setEditing(true))
        target.select()
        selectIfUnchanged(target, value)
      }}
      onChange={(event) => onChange(digitsOf(event.target.value))}
      onPaste={(event) => pasteAs(event, wholeAmountOf)}
      onBlur={() => setEditing(false)}
    />
  )
}
