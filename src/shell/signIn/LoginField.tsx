import { type ComponentProps, useId } from 'react'
import type { Icon } from '../../ui/icon'

type LoginFieldProps = Omit<ComponentProps<'input'>, 'id' | 'onChange'> & {
  label: string
  icon: Icon
  onChange: (value: string) => void
}

export function LoginField({ label, icon: FieldIcon, onChange, ...input }: LoginFieldProps) {
  const id = useId()
  return (
    <div className="k-field">
      <label className="cap" htmlFor={id}>
        {label}
      </label>
      <div className="k-login-row">
        <FieldIcon className="i" />
        <input {...input} id={id} spellCheck={false} onChange={(event) => onChange(event.target.value)} />
      </div>
    </div>
  )
}
