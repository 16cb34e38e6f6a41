import type { PointerEvent } from 'react'

/** The first of 1, 2, 2.5, 5 and 10 times a power of ten that is at least the value; 1 when nothing is above 0. */
export function niceCeiling(value: number): number {
  if (value <= 0) return 1
  const unit = 10 ** Math.floor(Math.log10(value))
  return [1, 2, 2.5, 5].map((step) => step * unit).find((top) => top >= value) ?? 10 * unit
}

const MAGNITUDES = [
  [1e9, 'B'],
  [1e6, 'M'],
] as const

/** A tick of the value axis: "2.5M", "12M", "950". */
export function compactNumber(value: number): string {
  const size = Math.abs(value)
  for (const [unit, letter] of MAGNITUDES) {
    if (size < unit) continue
    const decimals = size < 10 * unit ? 1 : 0
    const shown = Math.round((size / unit) * 10 ** decimals) / 10 ** decimals
    return `${value < 0 ? '-' : ''}${shown.toFixed(decimals)}${letter}`
  }
  return size >= 1_000 ? `${Math.round(value / 1_000)}K` : String(value)
}

/** In units of the drawing, which scales to its place. */
export const CHART_WIDTH = 640
/** For panels over the whole window: the drawing keeps its height and the size of its text. */
export const WIDE_CHART_WIDTH = 1280
const MARGINS = { top: 14, right: 16, bottom: 26, left: 52 }

export type ChartPlot = ReturnType<typeof chartPlot>

/** Where values stand. The first point or group is at the right edge: time runs as the page is read. */
export function chartPlot(values: readonly number[], width: number, height: number) {
  // Not Math.max(...values): ten years of days are too many arguments for some engines.
  const top = niceCeiling(values.reduce((most, value) => Math.max(most, value), 0))
  const least = values.reduce((most, value) => Math.min(most, value), 0)
  const bottom = least < 0 ? -niceCeiling(-least) : 0
  const right = width - MARGINS.right
  const plotHeight = height - MARGINS.top - MARGINS.bottom
  return {
    width,
    height,
    left: MARGINS.left,
    right,
    plotWidth: right - MARGINS.left,
    top: MARGINS.top,
    floor: MARGINS.top + plotHeight,
    /** Under the plot, for the labels. */
    labelY: height - 6,
    ticks: [0, 1, 2, 3, 4].map((quarter) => bottom + (quarter / 4) * (top - bottom)),
    y: (value: number) => MARGINS.top + plotHeight - ((value - bottom) / (top - bottom)) * plotHeight,
  }
}

/** As wide as a letter of a label, roughly. */
const LETTER_WIDTH = 6
/** In a wide drawing, whose text grows where the window is narrow. */
const WIDE_LETTER_WIDTH = 9.5

/** How wide the longest of the labels is. */
export const labelWidth = (labels: readonly string[], isWide = false): number =>
  (isWide ? WIDE_LETTER_WIDTH : LETTER_WIDTH) * labels.reduce((most, { length }) => Math.max(most, length), 0)

/** How many groups share one label, so that the labels don't run into each other. */
export const labelStep = (labels: readonly string[], slot: number, isWide = false): number =>
  Math.max(1, Math.ceil(labelWidth(labels, isWide) / slot))

/** The place in a series, from 0 for its start to 1, that the pointer is on. */
export function pointedShare({ clientX, currentTarget }: PointerEvent<SVGSVGElement>, plot: ChartPlot): number {
  const { left, width } = currentTarget.getBoundingClientRect()
  return (plot.right - ((clientX - left) / width) * plot.width) / plot.plotWidth
}
