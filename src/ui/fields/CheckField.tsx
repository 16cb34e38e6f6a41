import { type ReactNode, useId } from 'react'

type CheckFieldProps = {
  label: string
  hint?: ReactNode
  checked: boolean
  onChange: (checked: boolean) => void
  disabled?: boolean
}

/** A tick beside what it means. */
export function CheckField({ label, hint, checked, onChange, disabled }: CheckFieldProps) {
  const hintId = useId()
  return (
    <label className="k-check-field">
      <input
        type="checkbox"
        className="k-check"
        aria-describedby={hint ? hintId : undefined}
        checked={checked}
        disabled={disabled}
        onChange={(event) => onChange(event.target.checked)}
      />
      <span className="k-grow">
        {label}
        {hint && <small id={hintId}>{hint}</small>}
      </span>
    </label>
  )
}
