import type { CSSProperties } from 'react'

type Bar = { label: string; sales: number; expenses: number }

const SERIES = [
  { field: 'sales', label: 'المبيعات', colour: 'var(--azure)' },
  { field: 'expenses', label: 'المصاريف', colour: 'var(--danger)' },
] as const
const colour = (value: string) => ({ '--c': value }) as CSSProperties

export function BranchComparisonChart({ bars }: { bars: readonly Bar[] }) {
  const scale = Math.max(1, ...bars.flatMap(({ sales, expenses }) => [sales, expenses]))
  return (
    <div role="img" aria-label="مخطط أعمدة: المبيعات والمصاريف لكل فرع" className="grid gap-3 pb-2">
      <div className="k-legend">
        {SERIES.map((series) => (
          <span key={series.field} style={colour(series.colour)}>
            {series.label}
          </span>
        ))}
      </div>
      <div className="branch-chart">
        {bars.map((bar) => (
          <div key={bar.label} className="contents">
            <span>{bar.label}</span>
            <span className="bars">
              {SERIES.filter(({ field }) => bar[field] !== 0).map((series) => (
                <i
                  key={series.field}
                  // A small figure is still to be seen.
                  style={{ ...colour(series.colour), width: `max(2px, ${(100 * bar[series.field]) / scale}%)` }}
                />
              ))}
            </span>
          </div>
        ))}
      </div>
    </div>
  )
}
