import { DetailRow } from '../../../ui/DetailRow'
import type { Icon } from '../../../ui/icon'

type BranchDetailRowProps = { label: string; value: string; icon?: Icon; ltr?: boolean }

export const BranchDetailRow = ({ label, value, icon: RowIcon, ltr }: BranchDetailRowProps) => (
  <DetailRow
    label={
      <span className="flex items-center gap-1.5">
        {RowIcon && <RowIcon className="i s" />}
        {label}
      </span>
    }
    value={value ? <span className={ltr ? 'k-ltr' : undefined}>{value}</span> : '—'}
  />
)
