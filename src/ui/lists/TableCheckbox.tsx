type TableCheckboxProps = {
  checked: boolean
  /** Some of what it stands for is ticked. */
  indeterminate?: boolean
  label: string
  onChange: (checked: boolean) => void
  disabled?: boolean
}

/** A tick box that leaves the click of its row alone. */
export const TableCheckbox = ({ checked, indeterminate = false, label, onChange, disabled }: TableCheckboxProps) => (
  <button
    type="button"
    className="k-check"
    {...{ role: 'checkbox', 'aria-checked': indeterminate ? 'mixed' : checked }}
    aria-label={label}
    disabled={disabled}
    onClick={(event) => {
      event.stopPropagation()
      onChange(!checked)
    }}
  />
)
