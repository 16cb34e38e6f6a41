import { cloneElement, isValidElement, type ReactElement, type ReactNode, useId } from 'react'
import { FeatureExplainer } from '../../ui/FeatureExplainer'

/** A control under its caption, with an explanation beside the caption where there is one. */
export function FinanceField({ label, help, children }: { label: string; help?: string; children: ReactNode }) {
  const id = useId()
  const control = isValidElement(children) ? (children as ReactElement<{ id?: string }>) : null
  return (
    <div className="k-field">
      <span className="cap flex items-center gap-2">
        <label htmlFor={control ? id : undefined}>{label}</label>
        {help && <FeatureExplainer text={help} />}
      </span>
      {control ? cloneElement(control, { id }) : children}
    </div>
  )
}
