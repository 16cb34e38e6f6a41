import type { ComponentProps } from 'react'
import { joinClasses } from '../classes'
import { LabeledField } from './LabeledField'

type Caption = Pick<ComponentProps<typeof LabeledField>, 'label' | 'wide' | 'required' | 'error' | 'hint'>
type Text = { value: string; onChange: (value: string) => void }

type TextFieldProps = Caption & Text & Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'required'>

/** One line of text under its caption. */
export const TextField = ({ label, wide, required, error, hint, onChange, className, ...input }: TextFieldProps) => (
  <LabeledField {...{ label, wide, required, error, hint }}>
    <input
      autoComplete="off"
      {...input}
      className={joinClasses('k-input', className)}
      aria-invalid={error ? true : undefined}
      onChange={(event) => onChange(event.target.value)}
    />
  </LabeledField>
)

type TextAreaFieldProps = Caption & Text & Omit<ComponentProps<'textarea'>, 'value' | 'onChange' | 'required'>

/** Several lines of text under their caption. */
export const TextAreaField = ({ label, wide, required, error, hint, onChange, ...area }: TextAreaFieldProps) => (
  <LabeledField {...{ label, wide, required, error, hint }}>
    <textarea
      rows={3}
      {...area}
      className={joinClasses('k-input', area.className)}
      aria-invalid={error ? true : undefined}
      onChange={(event) => onChange(event.target.value)}
    />
  </LabeledField>
)
