import { expect, test } from 'vitest'
import { chosenPeriod, currentPeriod, isPeriod } from './period'

test.each([
  { name: 'left alone', change: {}, next: { from: '2026-02-01', to: '2026-02-01' } },
  { name: 'with a chosen beginning', change: { from: '2026-01-10' }, next: { from: '2026-01-10', to: '2026-02-01' } },
  { name: 'with a chosen end', change: { to: '2026-01-20' }, next: { from: '2026-01-01', to: '2026-01-20' } },
])('on the first of a month a period $name goes on', ({ change, next }) => {
  const current = currentPeriod('2026-01-31')
  const chosen = chosenPeriod({ ...current, ...change }, current)
  expect({ ...currentPeriod('2026-02-01'), ...chosen }).toEqual(next)
})

test.each([
  { name: 'one day', from: '2026-03-01', to: '2026-03-01', valid: true },
  { name: 'turned round', from: '2026-03-02', to: '2026-03-01', valid: false },
  { name: 'without a beginning', from: '', to: '2026-03-01', valid: false },
  { name: 'without an end', from: '2026-03-01', to: '', valid: false },
])('a period $name', ({ from, to, valid }) => expect(isPeriod(from, to)).toBe(valid))
