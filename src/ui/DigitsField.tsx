import type { ComponentProps } from 'react'
import { joinClasses } from './classes'
import { digitsOf, pasteAs, refuseOtherCharacters } from './digits'

type DigitsFieldProps = Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'type' | 'ref'> & {
  value: string
  onChange: (digits: string) => void
}

/** Text that holds digits only, such as a phone number; leading zeros stay. */
export const DigitsField = ({ onChange, className, ...input }: DigitsFieldProps) => (
  <input
    autoComplete="off"
    {...input}
    ref={refuseOtherCharacters}
    className={joinClasses('k-input num', className)}
    inputMode="numeric"
    onChange={(event) => onChange(digitsOf(event.target.value))}
    onPaste={(event) => pasteAs(event, digitsOf)}
  />
)
