import { type ReactNode, useId } from 'react'
import type { Icon } from './icon'

type LoginFieldProps = { label: string; icon: Icon; control: (id: string) => ReactNode }

export function LoginField({ label, icon: FieldIcon, control }: LoginFieldProps) {
  const id = useId()
  return (
    <div className="k-field">
      <label className="cap" htmlFor={id}>
        {label}
      </label>
      <div className="k-login-row">
        <FieldIcon className="i" />
        {control(id)}
      </div>
    </div>
  )
}
