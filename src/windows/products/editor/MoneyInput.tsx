import type { ComponentProps } from 'react'
import { NumberInput } from '../../../ui/fields/NumberInput'

/** A whole number of dinars, with the unit beside it. */
export const MoneyInput = (props: ComponentProps<typeof NumberInput>) => (
  <span className="k-money-field">
    <NumberInput {...props} />
    <span className="unit" aria-hidden="true">
      د.ع
    </span>
  </span>
)
