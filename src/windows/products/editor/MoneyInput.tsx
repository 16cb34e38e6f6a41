import type { ComponentProps } from 'react'
import { NumberInput } from '../../../ui/fields/NumberInput'
import { FIGURE_FIELDS } from '../../../ui/keys/useFieldScanner'

/** A whole number of dinars, with the unit beside it. */
export const MoneyInput = (props: ComponentProps<typeof NumberInput>) => (
  <span className="k-money-field">
    <NumberInput {...FIGURE_FIELDS} {...props} />
    <span className="unit" aria-hidden="true">
      د.ع
    </span>
  </span>
)
