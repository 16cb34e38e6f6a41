import type { LineTab } from './lineTab'

type ReasonFieldProps = Pick<LineTab, 'reason' | 'onReason'> & { label: string; placeholder?: string }

export const ReasonField = ({ label, placeholder = label, reason, onReason }: ReasonFieldProps) => (
  <textarea
    className="k-input"
    rows={2}
    maxLength={2_000}
    aria-label={label}
    placeholder={placeholder}
    value={reason}
    onChange={(event) => onReason(event.target.value)}
  />
)
