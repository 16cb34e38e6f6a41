import { Check } from 'lucide-react'
import type { Icon } from '../../ui/icon'

type BranchScopeOptionProps = {
  active: boolean
  icon: Icon
  title: string
  hint: string
  busy: boolean
  onSelect: () => void
}

export const BranchScopeOption = ({ active, icon: ScopeIcon, title, hint, busy, onSelect }: BranchScopeOptionProps) => (
  <button type="button" role="option" aria-selected={active} disabled={busy} onClick={onSelect}>
    <ScopeIcon className="i" />
    <span className="k-grow">
      <span className="k-cut">{title}</span>
      <small className="k-cut">{hint}</small>
    </span>
    {active && <Check className="i s" />}
  </button>
)
