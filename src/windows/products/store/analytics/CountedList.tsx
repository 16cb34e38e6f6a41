import type { ReactNode } from 'react'

type CountedListProps = {
  label: string
  rows: readonly { key: string | number; name: string; count: ReactNode }[]
  emptyText?: string
}

/** Names with how often each came up. */
export const CountedList = ({ label, rows, emptyText }: CountedListProps) =>
  rows.length === 0 ? (
    emptyText && <p className="k-faint py-1">{emptyText}</p>
  ) : (
    <ul aria-label={label}>
      {rows.map(({ key, name, count }) => (
        <li key={key} className="flex items-baseline justify-between gap-4 border-line border-t py-1 first:border-t-0">
          <span className="k-cut" title={name}>
            <bdi dir="rtl">{name}</bdi>
          </span>
          <span className="k-soft whitespace-nowrap">{count}</span>
        </li>
      ))}
    </ul>
  )
