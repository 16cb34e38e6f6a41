import { Search } from 'lucide-react'
import type { Icon } from './icon'

type EmptyStateProps = { title: string; hint?: string; icon?: Icon }

/** Stands in a panel that has nothing to show. */
export const EmptyState = ({ title, hint, icon: StateIcon = Search }: EmptyStateProps) => (
  <div className="k-state">
    <StateIcon className="i" />
    <b>{title}</b>
    {hint && <span>{hint}</span>}
  </div>
)
