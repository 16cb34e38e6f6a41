import { type PointerEvent, useId, useMemo, useState } from 'react'
import { formatNumber } from '../../../format'
import { ChartFrame } from './ChartFrame'
import { CHART_WIDTH, type ChartPlot, chartPlot, labelWidth, pointedShare, WIDE_CHART_WIDTH } from './chartScale'

type ChartPoint = { key: string; label: string; value: number }

const MOST_DOTS = 40
/** Between the last two labels, in units of the drawing. */
const LABEL_GAP = 10
/** How far a label may reach out of the drawing. */
const OVERHANG = 8

type AreaChartProps = { points: readonly ChartPoint[]; label: string; height?: number; wide?: boolean }

/** One series over time. */
export function AreaChart({ points, label, height = 210, wide = false }: AreaChartProps) {
  const [hovered, setHovered] = useState<number | null>(null)
  const fill = useId()
  const width = wide ? WIDE_CHART_WIDTH : CHART_WIDTH
  const plot = useMemo(
    () =>
      chartPlot(
        points.map(({ value }) => value),
        width,
        height,
      ),
    [points, width, height],
  )
  const widest = useMemo(() => labelWidth(points.map(({ label }) => label)), [points])
  const x = (index: number) => placeOf(index, points.length, plot)
  const line = points.map(({ value }, index) => `${x(index).toFixed(1)},${plot.y(value).toFixed(1)}`)
  const zero = plot.y(0).toFixed(1)
  const point = hovered === null ? undefined : points[hovered]

  function follow(event: PointerEvent<SVGSVGElement>) {
    if (points.length === 0) return
    // On equal distance the earlier one.
    const nearest = Math.ceil(pointedShare(event, plot) * (points.length - 1) - 0.5)
    setHovered(Math.min(Math.max(nearest, 0), points.length - 1))
  }

  return (
    <ChartFrame
      label={label}
      plot={plot}
      onMove={follow}
      onLeave={() => setHovered(null)}
      readOut={
        point && hovered !== null
          ? {
              at: x(hovered) / plot.width,
              content: (
                <>
                  {point.label}
                  <b>
                    <bdi dir="ltr">{formatNumber(point.value)}</bdi> د.ع
                  </b>
                </>
              ),
            }
          : null
      }
    >
      {points.length > 0 && (
        <>
          <linearGradient id={fill} x1="0" y1="0" x2="0" y2="1">
            <stop className="from" />
            <stop className="to" offset="1" />
          </linearGradient>
          <path
            d={`M${line.join('L')}L${x(points.length - 1).toFixed(1)},${zero}L${x(0).toFixed(1)},${zero}Z`}
            fill={`url(#${fill})`}
          />
          <polyline className="series" points={line.join(' ')} />
        </>
      )}
      {point && hovered !== null && (
        <line className="guide" x1={x(hovered)} x2={x(hovered)} y1={plot.top} y2={plot.floor} />
      )}
      {points.map(
        ({ key, value }, index) =>
          (points.length <= MOST_DOTS || index === hovered) && (
            <circle key={key} cx={x(index)} cy={plot.y(value)} r={index === hovered ? 4.5 : 2.6} />
          ),
      )}
      {labelled(points.length, plot, widest + LABEL_GAP).map((index) => (
        <text
          key={index}
          x={Math.min(x(index), plot.width + OVERHANG - widest / 2)}
          y={plot.labelY}
          textAnchor="middle"
          direction="rtl"
        >
          {points[index]?.label}
        </text>
      ))}
    </ChartFrame>
  )
}

const placeOf = (index: number, count: number, { left, right, plotWidth }: ChartPlot) =>
  count === 1 ? left + plotWidth / 2 : right - (index / (count - 1)) * plotWidth

/** Some seven points over the width, and always the last; the one before gives way where both have no room. */
function labelled(count: number, plot: ChartPlot, leastRoom: number): number[] {
  const every = Math.max(1, Math.ceil(count / 7))
  const last = count - 1
  const found = Array.from({ length: count }, (_, index) => index).filter((index) => index % every === 0)
  if (found.at(-1) === last) return found
  const before = found.at(-1) ?? 0
  const room = placeOf(before, count, plot) - placeOf(last, count, plot)
  return [...(room < leastRoom ? found.slice(0, -1) : found), last].filter((index) => index >= 0)
}
