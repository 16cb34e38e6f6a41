import { expect, test } from 'vitest'
import { isPeriod, localDate } from './period'

test('a day is written as the device’s own clock has it', () =>
  expect(localDate(new Date(2026, 0, 5, 0, 30))).toBe('2026-01-05'))

test.each([
  { name: 'one day', from: '2026-03-01', to: '2026-03-01', valid: true },
  { name: 'turned round', from: '2026-03-02', to: '2026-03-01', valid: false },
  { name: 'without a beginning', from: '', to: '2026-03-01', valid: false },
  { name: 'without an end', from: '2026-03-01', to: '', valid: false },
])('a period $name', ({ from, to, valid }) => expect(isPeriod(from, to)).toBe(valid))
