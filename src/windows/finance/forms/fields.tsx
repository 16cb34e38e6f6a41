import type { ComponentProps } from 'react'
import { DateField } from '../../../ui/fields/DateField'
import { FigureInput } from '../../../ui/fields/FigureInput'
import { FinanceField } from '../FinanceField'
import { FinanceSelect } from '../FinanceSelect'
import type { FormPart } from './formPart'

type FormField = Pick<FormPart, 'values' | 'onEdit'> & { name: string; label: string; help?: string }

const bind = ({ values, onEdit, name }: FormField) => ({
  value: values[name] ?? '',
  onChange: (value: string) => onEdit({ [name]: value }),
})

export const AmountField = (field: FormField) => (
  <FinanceField label={field.label} help={field.help}>
    <FigureInput grouped {...bind(field)} />
  </FinanceField>
)

export const DayField = (field: FormField) => (
  <FinanceField label={field.label}>
    <DateField {...bind(field)} />
  </FinanceField>
)

export const WordField = ({ type = 'text', ...field }: FormField & { type?: 'text' | 'search' }) => (
  <FinanceField label={field.label}>
    <input className="k-input" type={type} autoComplete="off" {...bindInput(field)} />
  </FinanceField>
)

const bindInput = (field: FormField) => {
  const { value, onChange } = bind(field)
  return { value, onChange: (event: React.ChangeEvent<HTMLInputElement>) => onChange(event.target.value) }
}

export const ChoiceField = ({
  options,
  heldLabel,
  ...field
}: FormField & Pick<ComponentProps<typeof FinanceSelect>, 'options' | 'heldLabel'>) => (
  <FinanceField label={field.label} help={field.help}>
    <FinanceSelect options={options} heldLabel={heldLabel} {...bind(field)} />
  </FinanceField>
)

export const named = ({ id, name }: { id: number; name: string }) => ({ value: String(id), label: name })
