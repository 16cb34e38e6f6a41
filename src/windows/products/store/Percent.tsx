/** A rate as the server reckoned it; "—" when there was nothing to reckon with. */
export const formatPercentOrDash = (value: number | null): string => (value === null ? '—' : `${value}%`)

export const Percent = ({ value }: { value: number | null }) => (
  <span className="k-ltr">{formatPercentOrDash(value)}</span>
)
