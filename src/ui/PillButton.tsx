export const PillButton = ({
  label,
  onClick,
  disabled,
}: {
  label: string
  onClick: () => void
  disabled?: boolean
}) => (
  <button type="button" className="k-pillbtn" onClick={onClick} disabled={disabled}>
    {label}
  </button>
)
