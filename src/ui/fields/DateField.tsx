import type { ComponentProps } from 'react'
import { joinClasses } from '../classes'

type DateFieldProps = Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'type' | 'ref'> & {
  /** YYYY-MM-DD, or the empty text. */
  value: string
  onChange: (value: string) => void
}

export const DateField = ({ onChange, className, ...input }: DateFieldProps) => (
  // With a last date the year takes four digits and the focus moves on.
  <input
    max="9999-12-31"
    {...input}
    // On the field itself: what it would inherit is not known yet when the browser decides whether the day comes first.
    lang="ar"
    type="date"
    className={joinClasses('k-input num', className)}
    onChange={(event) => onChange(event.target.value)}
  />
)
