import type { ComponentProps } from 'react'
import { useTimeFormat } from '../../state/timeFormat'
import { joinClasses } from '../classes'

type TimeFieldProps = Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'type' | 'ref'> & {
  /** HH:MM by the 24-hour clock, or the empty text. */
  value: string
  onChange: (value: string) => void
}

/** A time of day, typed and shown by the company's clock. */
export function TimeField({ onChange, className, ...input }: TimeFieldProps) {
  const format = useTimeFormat()
  return (
    <input
      {...input}
      // The browser takes the clock from the field's language, and only when the field is made.
      key={format}
      lang={format === '24' ? 'en-GB' : 'ar'}
      type="time"
      className={joinClasses('k-input num', className)}
      onChange={(event) => onChange(event.target.value)}
    />
  )
}
