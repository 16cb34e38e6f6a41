import { NumberInput } from '../../../ui/fields/NumberInput'

type PosPriceCellProps = { value: number; label: string; onCommit: (price: number) => void }

/** A price that looks like text until it is pointed at. */
export const PosPriceCell = ({ value, label, onCommit }: PosPriceCellProps) => (
  <NumberInput
    className={value < 1e9 ? 'k-cell-input text-right' : 'k-cell-input text-right text-2xs px-0.5'}
    value={value}
    label={label}
    onChange={onCommit}
    onKeyDown={(event) => {
      if (event.key === 'Enter') event.currentTarget.blur()
    }}
  />
)
