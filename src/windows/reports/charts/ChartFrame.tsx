import type { PointerEvent, ReactNode } from 'react'
import { joinClasses } from '../../../ui/classes'
import { type ChartPlot, compactNumber, WIDE_CHART_WIDTH } from './chartScale'

type ChartFrameProps = {
  label: string
  plot: ChartPlot
  /** What the pointer is on, shown above the plot at this share of its width from the left. */
  readOut: { at: number; content: ReactNode } | null
  onMove?: (event: PointerEvent<SVGSVGElement>) => void
  onLeave: () => void
  children: ReactNode
}

/** The value axis with its grid, and the read-out over what is drawn inside. */
export const ChartFrame = ({ label, plot, readOut, onMove, onLeave, children }: ChartFrameProps) => (
  <figure className="k-plot" dir="ltr">
    <svg
      className={joinClasses('k-chart', plot.width === WIDE_CHART_WIDTH && 'wide')}
      viewBox={`0 0 ${plot.width} ${plot.height}`}
      role="img"
      aria-label={label}
      onPointerMove={onMove}
      onPointerLeave={onLeave}
    >
      {plot.ticks.map((tick) => (
        <g key={tick}>
          <line
            className={tick === 0 ? 'zero' : 'gridline'}
            x1={plot.left}
            x2={plot.right}
            y1={plot.y(tick)}
            y2={plot.y(tick)}
          />
          <text x={plot.left - 8} y={plot.y(tick) + 4} textAnchor="end">
            {compactNumber(tick)}
          </text>
        </g>
      ))}
      {!plot.ticks.includes(0) && (
        <line className="zero" x1={plot.left} x2={plot.right} y1={plot.y(0)} y2={plot.y(0)} />
      )}
      {children}
    </svg>
    {readOut && (
      <output className="k-readout" dir="rtl" style={{ left: `clamp(70px, ${readOut.at * 100}%, 100% - 70px)` }}>
        {readOut.content}
      </output>
    )}
  </figure>
)
