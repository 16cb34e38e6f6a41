import type { ReactNode } from 'react'
import { DetailRow } from '../../../../ui/DetailRow'
import { Sentence } from '../../../../ui/Sentence'

type DocumentCardProps = {
  title: string
  /** Beside the title. */
  state?: ReactNode
  date?: string
  facts: [label: string, value: ReactNode][]
  /** The buttons. */
  children?: ReactNode
}

/** An invoice, debt or instalment in a customer's file. */
export const DocumentCard = ({ title, state, date, facts, children }: DocumentCardProps) => (
  <article className="k-box">
    <header className="flex items-center gap-2">
      <h4 className="k-cut font-semibold">
        <Sentence text={title} />
      </h4>
      <span className="ms-auto">{state}</span>
    </header>
    {date && (
      <p className="k-faint text-xs">
        <Sentence text={date} />
      </p>
    )}
    {facts.map(([label, value]) => (
      <DetailRow key={label} label={label} value={value} />
    ))}
    <div className="flex flex-wrap items-center gap-2 pt-2 empty:hidden">{children}</div>
  </article>
)

export const dayOf = (date: string | null): string => date?.slice(0, 10) || '—'
