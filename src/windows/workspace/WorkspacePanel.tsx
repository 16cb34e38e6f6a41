import { type ReactNode, useId } from 'react'
import { formatNumber } from '../../format'
import type { Icon } from '../../ui/icon'

type WorkspacePanelProps = {
  title: string
  icon: Icon
  /** How much there is to see to; unknown, there is no counter. */
  count?: number
  /** Stands at the far end of the header. */
  end?: ReactNode
  footer?: ReactNode
  children: ReactNode
}

/** One topic of the home. */
export function WorkspacePanel({ title, icon: TopicIcon, count, end, footer, children }: WorkspacePanelProps) {
  const titleId = useId()
  return (
    <section className="k-panel k-card" aria-labelledby={titleId}>
      <header>
        <TopicIcon className="i" />
        <h2 id={titleId}>{title}</h2>
        {count !== undefined && <span className="k-count">{formatNumber(count)}</span>}
        {end}
      </header>
      {children}
      {footer && <footer>{footer}</footer>}
    </section>
  )
}
