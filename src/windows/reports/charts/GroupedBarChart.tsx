import { type CSSProperties, Fragment, type PointerEvent, useMemo, useState } from 'react'
import { formatNumber } from '../../../format'
import { ChartFrame } from './ChartFrame'
import { CHART_WIDTH, chartPlot, labelStep, pointedShare, WIDE_CHART_WIDTH } from './chartScale'

type ChartGroup = { key: string; label: string; values: readonly number[] }

const SERIES_COLORS = ['var(--series-1)', 'var(--series-2)', 'var(--series-3)']

/** Where bars have less room, they are drawn in one stroke and read out by their group. */
const THINNEST_BAR = 5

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
  const plot = useMemo(() => {
    const values = groups.flatMap((group) => group.values)
    return chartPlot(values, wide ? WIDE_CHART_WIDTH : CHART_WIDTH, height)
  }, [groups, wide, height])
  const slot = plot.plotWidth / Math.max(1, groups.length)
  const barWidth = Math.min(30, (slot * 0.7) / Math.max(1, series.length))
  const centre = (index: number) => plot.right - (index + 0.5) * slot
  const every = labelStep(
    groups.map((group) => group.label),
    slot,
    wide,
  )
  const areThin = barWidth < THINNEST_BAR
  // Built once, not with every move of the pointer: the days of ten years are thousands of bars.
  const thinBars = useMemo(
    () =>
      areThin
        ? series.map((_, bar) =>
            groups
              .map(({ values }, index) => {
                const x = plot.right - (index + 0.5) * slot + (bar + 0.5 - series.length / 2) * barWidth
                return `M${x.toFixed(2)},${plot.y(values[bar] ?? 0).toFixed(1)}V${plot.y(0).toFixed(1)}`
              })
              .join(''),
          )
        : [],
    [areThin, groups, series, plot, slot, barWidth],
  )
  function follow(event: PointerEvent<SVGSVGElement>) {
    const nearest = Math.floor(pointedShare(event, plot) * groups.length)
    setHovered({ group: Math.min(Math.max(nearest, 0), groups.length - 1), bar: 0 })
  }
  const group = hovered && groups[hovered.group]

  return (
    <ChartFrame
      label={label}
      plot={plot}
      onMove={areThin ? follow : undefined}
      onLeave={() => setHovered(null)}
      readOut={
        group
          ? {
              at: 0.5,
              content: (
                <>
                  {group.label}
                  {(areThin ? series : series.slice(hovered.bar, hovered.bar + 1)).map((name, index) => (
                    <Fragment key={name}>
                      {' · '}
                      {name}: <bdi dir="ltr">{formatNumber(group.values[areThin ? index : hovered.bar] ?? 0)}</bdi>
                    </Fragment>
                  ))}
                </>
              ),
            }
          : null
      }
    >
      {thinBars.map((path, bar) => (
        <path
          key={series[bar]}
          d={path}
          stroke={SERIES_COLORS[bar % SERIES_COLORS.length]}
          strokeWidth={Math.max(0.6, barWidth * 0.8)}
        />
      ))}
      {areThin && hovered && (
        <line className="guide" x1={centre(hovered.group)} x2={centre(hovered.group)} y1={plot.top} y2={plot.floor} />
      )}
      {(areThin ? [] : groups).map(({ key, values }, index) => (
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
        </g>
      ))}
      {groups.map(
        ({ key, label }, index) =>
          index % every === 0 && (
            <text key={key} x={centre(index)} y={plot.labelY} textAnchor="middle" direction="rtl">
              {label}
            </text>
          ),
      )}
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
