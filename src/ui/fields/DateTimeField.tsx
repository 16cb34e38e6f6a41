import type { ComponentProps } from 'react'
import { useTimeFormat } from '../../state/timeFormat'
import { joinClasses } from '../classes'

type DateTimeFieldProps = Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'type' | 'ref'> & {
  /** YYYY-MM-DDTHH:MM by the computer's own clock, or the empty text. */
  value: string
  onChange: (value: string) => void
}

/** A day and a time of day, typed and shown by the company's clock. */
export function DateTimeField({ onChange, className, ...input }: DateTimeFieldProps) {
  const format = useTimeFormat()
  return (
    <input
      // With a last date the year takes four digits and the focus moves on.
      max="9999-12-31T23:59"
      {...input}
      // The browser takes the clock from the field's language, and only when the field is made.
      key={format}
      lang={format === '24' ? 'en-GB' : 'ar'}
      type="datetime-local"
      className={joinClasses('k-input num', className)}
      onChange={(event) => onChange(event.target.value)}
    />
  )
}
