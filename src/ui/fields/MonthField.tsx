import type { ComponentProps } from 'react'
import { joinClasses } from '../classes'

type MonthFieldProps = Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'type' | 'ref'> & {
  /** YYYY-MM, or the empty text. */
  value: string
  onChange: (value: string) => void
}

export const MonthField = ({ onChange, className, ...input }: MonthFieldProps) => (
  <input
    max="9999-12"
    {...input}
    lang="ar-IQ-u-nu-latn"
    type="month"
    className={joinClasses('k-input num', className)}
    onChange={(event) => onChange(event.target.value)}
  />
)
