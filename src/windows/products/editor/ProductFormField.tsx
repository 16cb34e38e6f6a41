import type { ReactNode } from 'react'

type ProductFormFieldProps = {
  label: string
  required?: boolean
  /** A few words, or a small button, at the end of the caption's line. */
  hint?: ReactNode
  className?: string
  /** Named by its own `aria-label`: a button in the caption's line can't stand inside a label. */
  children: ReactNode
}

/** A control under its caption, which leaves room for a hint. */
export const ProductFormField = ({ label, required, hint, className = '', children }: ProductFormFieldProps) => (
  <div className={`k-field ${className}`}>
    <span className="flex items-baseline justify-between gap-2">
      <span className="cap" aria-hidden="true">
        {label}
        {required && <span className="req"> *</span>}
      </span>
      {hint && <span className="note">{hint}</span>}
    </span>
    {children}
  </div>
)
