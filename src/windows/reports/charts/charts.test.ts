import { expect, test } from 'vitest'
import { chartPlot, compactNumber, labelStep, niceCeiling } from './chartScale'
import { seriesLabel, seriesLabels } from './seriesLabel'

test.each([
  [-5, 1],
  [0, 1],
  [0.3, 0.5],
  [7, 10],
  [10, 10],
  [11, 20],
  [21, 25],
  [26, 50],
  [300, 500],
  [1_000, 1_000],
  [2_600_000, 5_000_000],
])('an axis for values up to %d ends at %d', (value, top) => expect(niceCeiling(value)).toBe(top))

test.each([
  [0.25, '0.25'],
  [950, '950'],
  [1_500, '2K'],
  [-1_500, '-1K'],
  [999_999, '1000K'],
  [1_250_000, '1.3M'],
  [1_450_000, '1.5M'],
  [-1_450_000, '-1.5M'],
  [5_000_000, '5.0M'],
  [12_000_000, '12M'],
  [2_500_000_000, '2.5B'],
])('%d is written %s', (value, text) => expect(compactNumber(value)).toBe(text))

test.each([
  { name: 'nothing sold', values: [0, 0], ticks: [0, 0.25, 0.5, 0.75, 1] },
  { name: 'losses among the profits', values: [-300, 1_000], ticks: [-500, -125, 250, 625, 1_000] },
  { name: 'no values', values: [], ticks: [0, 0.25, 0.5, 0.75, 1] },
])('the axis of $name', ({ values, ticks }) => {
  const plot = chartPlot(values, 640, 210)
  expect(plot.ticks).toEqual(ticks)
  expect([plot.y(ticks[0] ?? 0), plot.y(ticks[4] ?? 0)]).toEqual([184, 14])
})

test('labels that would touch are left out', () => {
  expect(labelStep(['المبيعات', 'المصاريف'], 286)).toBe(1)
  expect(labelStep(['12 ديسمبر', '13 ديسمبر'], 572 / 31)).toBe(3)
})

test.each([
  ['2026-03-05', '5 مارس'],
  ['2026-12', 'ديسمبر 2026'],
  ['2026-13', ' 2026'],
  ['2026', '2026'],
  ['فرع الكرادة', 'فرع الكرادة'],
])('the key %s reads %s', (key, label) => expect(seriesLabel(key)).toBe(label))

test('days that come twice in a series carry their year', () => {
  expect(seriesLabels(['2025-12-31', '2026-12-30'])).toEqual(['31 ديسمبر', '30 ديسمبر'])
  expect(seriesLabels(['2025-12-31', '2026-12-31'])).toEqual(['31 ديسمبر 2025', '31 ديسمبر 2026'])
})
