import type { ComponentProps } from 'react'
import { joinClasses } from './classes'

export type SelectOption = { value: string; label: string }

type SelectFieldProps = Omit<ComponentProps<'select'>, 'value' | 'onChange' | 'children'> & {
  /** The empty text: nothing chosen. */
  value: string
  onChange: (value: string) => void
  options: readonly SelectOption[]
  /** The entry for nothing chosen; without it there is always a choice. */
  placeholder?: string
}

export const SelectField = ({ onChange, options, placeholder, className, ...select }: SelectFieldProps) => (
  <select {...select} className={joinClasses('k-select', className)} onChange={(event) => onChange(event.target.value)}>
    {placeholder && <option value="">{placeholder}</option>}
    {options.map(({ value, label }) => (
      <option key={value} value={value}>
        {label}
      </option>
    ))}
  </select>
)
