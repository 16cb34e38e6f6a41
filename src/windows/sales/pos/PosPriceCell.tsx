import { NumberInput } from '../../../ui/NumberInput'

type PosPriceCellProps = { value: number; label: string; onCommit: (price: number) => void }

/** A price that looks like text until it is pointed at. */
export const PosPriceCell = ({ value, label, onCommit }: PosPriceCellProps) => (
  <NumberInput
    className="k-cell-input text-right"
    value={value}
    label={label}
    onChange={onCommit}
    onKeyDown={(event) => {
      if (event.key === 'Enter') event.currentTarget.blur()
    }}
  />
)
