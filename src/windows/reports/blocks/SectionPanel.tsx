import { type ReactNode, useId } from 'react'
import { joinClasses } from '../../../ui/classes'
import type { Icon } from '../../../ui/icon'

type SectionPanelProps = {
  title: string
  icon?: Icon
  actions?: ReactNode
  /** Leads to the section behind the figures. */
  onOpen?: () => void
  className?: string
  children: ReactNode
}

/** A titled part of a report. */
export function SectionPanel({ title, icon: TitleIcon, actions, onOpen, className, children }: SectionPanelProps) {
  const titleId = useId()
  return (
    <section className={joinClasses('k-panel k-card report-panel', className)} aria-labelledby={titleId}>
      <header>
        {TitleIcon && <TitleIcon className="i" />}
        <h2 id={titleId}>{title}</h2>
        <div className="end k-toolbar">
          {actions}
          {onOpen && (
            <button type="button" className="k-link text-xs" aria-label={`فتح تفاصيل ${title}`} onClick={onOpen}>
              فتح التفاصيل
            </button>
          )}
        </div>
      </header>
      {children}
    </section>
  )
}
