import { type CSSProperties, useState } from 'react'
import { formatNumber } from '../../../format'
import { ChartFrame } from './ChartFrame'
import { CHART_WIDTH, chartPlot, labelStep, WIDE_CHART_WIDTH } from './chartScale'

export type ChartGroup = { key: string; label: string; values: readonly number[] }

export const SERIES_COLORS = ['var(--series-1)', 'var(--series-2)', 'var(--series-3)']

type GroupedBarChartProps = {
  groups: readonly ChartGroup[]
  /** Their names, in the order of each group's values. */
  series: readonly string[]
  label: string
  height?: number
  wide?: boolean
}

/** Up to three series side by side in each group. */
export function GroupedBarChart({ groups, series, label, height = 210, wide = false }: GroupedBarChartProps) {
  const [hovered, setHovered] = useState<{ group: number; bar: number } | null>(null)
  const values = groups.flatMap((group) => group.values)
  const plot = chartPlot(values, wide ? WIDE_CHART_WIDTH : CHART_WIDTH, height)
  const slot = plot.plotWidth / Math.max(1, groups.length)
  const barWidth = Math.min(30, (slot * 0.7) / Math.max(1, series.length))
  const centre = (index: number) => plot.right - (index + 0.5) * slot
  const every = labelStep(
    groups.map((group) => group.label),
    slot,
  )
  const group = hovered && groups[hovered.group]

  return (
    <ChartFrame
      label={label}
      plot={plot}
      onLeave={() => setHovered(null)}
      readOut={
        group
          ? {
              at: 0.5,
              content: (
                <>
                  {group.label} · {series[hovered.bar]}:{' '}
                  <bdi dir="ltr">{formatNumber(group.values[hovered.bar] ?? 0)}</bdi>
                </>
              ),
            }
          : null
      }
    >
      {groups.map(({ key, label, values }, index) => (
        <g key={key}>
          {series.map((name, bar) => {
            const [value, zero] = [plot.y(values[bar] ?? 0), plot.y(0)]
            const faded = hovered && !(hovered.group === index && hovered.bar === bar)
            return (
              <rect
                key={name}
                x={centre(index) - (series.length * barWidth) / 2 + bar * barWidth + 2}
                y={Math.min(value, zero)}
                width={Math.max(1, barWidth - 4)}
                height={Math.max(1, Math.abs(zero - value))}
                rx={4}
                fill={SERIES_COLORS[bar % SERIES_COLORS.length]}
                opacity={faded ? 0.55 : 1}
                onPointerEnter={() => setHovered({ group: index, bar })}
              />
            )
          })}
          {index % every === 0 && (
            <text x={centre(index)} y={plot.labelY} textAnchor="middle" direction="rtl">
              {label}
            </text>
          )}
        </g>
      ))}
    </ChartFrame>
  )
}

/** Which colour is which series. */
export const ChartLegend = ({ series }: { series: readonly string[] }) => (
  <div className="k-legend">
    {series.map((name, index) => (
      <span key={name} style={{ '--c': SERIES_COLORS[index % SERIES_COLORS.length] } as CSSProperties}>
        {name}
      </span>
    ))}
  </div>
)
