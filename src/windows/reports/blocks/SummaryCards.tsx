import type { CSSProperties } from 'react'
import { formatNumber } from '../../../format'
import { joinClasses } from '../../../ui/classes'
import { Money } from '../../../ui/Money'

type SummaryCard = {
  label: string
  value: number | null | undefined
  money?: boolean
  tone?: 'good' | 'bad' | 'warn'
  /** Follows a value that is no money, such as "%". */
  suffix?: string
}

/** A section's key figures on one ruled sheet. */
export const SummaryCards = ({ items }: { items: readonly SummaryCard[] }) => (
  <dl
    className={joinClasses('k-panel report-figures', items.some(({ value }) => isLong(value)) && 'long')}
    style={{ '--columns': columnsFor(items.length) } as CSSProperties}
  >
    {items.map(({ label, value, money, tone, suffix }) => (
      <div key={label}>
        <dt className="k-cut" title={label}>
          {label}
        </dt>
        <dd className={tone && `k-${tone}`}>
          {money ? (
            <Money exact amount={value} />
          ) : value === null || value === undefined ? (
            '—'
          ) : (
            <bdi dir="ltr">
              {formatNumber(value)}
              {suffix}
            </bdi>
          )}
        </dd>
      </div>
    ))}
  </dl>
)

/** At most five, and no row that holds a single one. */
const columnsFor = (count: number) => Math.ceil(count / Math.ceil(count / 5))

/** Billions would not fit into their card at full size. */
export const isLong = (value: number | null | undefined) => Math.abs(value ?? 0) >= 1e9
