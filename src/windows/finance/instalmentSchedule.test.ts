import { expect, test } from 'vitest'
import { generateInstalmentSchedule } from './instalmentSchedule'

test.each([
  {
    name: 'months shorter than the first day',
    plan: [1000, 3, '2025-01-31', 'monthly'],
    gives: ['2025-01-31 333', '2025-02-28 333', '2025-03-31 334'],
  },
  { name: 'a leap year', plan: [2, 2, '2024-01-31', 'monthly'], gives: ['2024-01-31 1', '2024-02-29 1'] },
  {
    name: 'weeks over the new year',
    plan: [500, 2, '2025-12-29', 'weekly'],
    gives: ['2025-12-29 250', '2026-01-05 250'],
  },
  { name: 'a year below 100', plan: [2, 2, '0025-12-31', 'monthly'], gives: ['0025-12-31 1', '0026-01-31 1'] },
  { name: 'less than a dinar each', plan: [4, 5, '2025-01-01', 'monthly'], gives: [] },
  { name: 'no instalment', plan: [4, 0, '2025-01-01', 'monthly'], gives: [] },
  { name: 'too many instalments', plan: [900, 241, '2025-01-01', 'weekly'], gives: [] },
  { name: 'a part of an instalment', plan: [900, 2.5, '2025-01-01', 'weekly'], gives: [] },
  { name: 'no date', plan: [900, 2, '', 'weekly'], gives: [] },
  { name: 'a date that does not exist', plan: [900, 2, '2025-02-30', 'weekly'], gives: [] },
  { name: 'past the last year', plan: [900, 2, '9999-12-31', 'monthly'], gives: [] },
] as const)('$name', ({ plan: [total, count, first, interval], gives }) =>
  expect(
    generateInstalmentSchedule(total, count, first, interval).map(({ date, total }) => `${date} ${total}`),
  ).toEqual(gives),
)
