import { CircleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { joinClasses } from '../classes'

type LabeledFieldProps = {
  label: string
  /** Spans both columns of the form or filter. */
  wide?: boolean
  required?: boolean
  /** Mark the control itself with `aria-invalid`. */
  error?: string | null
  hint?: string
  className?: string
  children: ReactNode
}

/** A caption above a control. A press on the caption focuses the control. */
export const LabeledField = ({ label, wide, required, error, hint, className, children }: LabeledFieldProps) => (
  // biome-ignore lint/a11y/noLabelWithoutControl: the control is the content
  <label className={joinClasses('k-field', wide && 'full', className)}>
    <span className="cap">
      {label}
      {required && (
        <span className="req" aria-hidden="true">
          {' *'}
        </span>
      )}
    </span>
    {children}
    {error ? (
      <span className="err">
        <CircleAlert className="i s" />
        {error}
      </span>
    ) : (
      hint && <span className="note">{hint}</span>
    )}
  </label>
)
