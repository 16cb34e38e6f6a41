import type { ComponentProps } from 'react'
import { SelectField, type SelectOption } from '../../ui/fields/SelectField'

type FinanceSelectProps = Omit<ComponentProps<typeof SelectField<string>>, 'options' | 'value' | 'onChange'> & {
  value: string
  onChange: (value: string) => void
  options: readonly SelectOption[]
  /** The name of a value that is no longer offered. */
  heldLabel?: string
}

/** A choice that always shows the value it holds, also one that its list lacks: what is seen is what is sent. */
export function FinanceSelect({ value, options, heldLabel, placeholder = 'اختر…', ...select }: FinanceSelectProps) {
  const isListed = value === '' || options.some((option) => option.value === value)
  const shown = isListed ? options : [{ value, label: heldLabel || value }, ...options]
  return <SelectField {...select} value={value} options={shown} placeholder={placeholder} />
}
