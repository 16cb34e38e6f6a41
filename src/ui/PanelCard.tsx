import { type ReactNode, useId } from 'react'
import { joinClasses } from './classes'
import type { Icon } from './icon'

type PanelCardProps = { title: string; icon?: Icon; actions?: ReactNode; children: ReactNode; className?: string }

/** A titled panel for one topic. */
export function PanelCard({ title, icon: TitleIcon, actions, children, className }: PanelCardProps) {
  const titleId = useId()
  return (
    <section className={joinClasses('k-panel k-card', className)} aria-labelledby={titleId}>
      <header>
        {TitleIcon && (
          <span className="k-tile sm">
            <TitleIcon className="i" />
          </span>
        )}
        <h2 id={titleId}>{title}</h2>
        {actions && <div className="end k-toolbar">{actions}</div>}
      </header>
      <div className="rows">{children}</div>
    </section>
  )
}
