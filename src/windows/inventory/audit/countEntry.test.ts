import { expect, test } from 'vitest'
import { latinDigits } from '../../../ui/fields/digits'
import { countOf, createRepeatGuard } from './countEntry'

test.each([
  ['٤٥', '45'],
  ['۴۵', '45'],
  ['٠٩۰۹', '0909'],
  ['4٥x', '45x'],
  ['1.5', '1.5'],
])('%s typed into the count is %s', (typed, text) => expect(latinDigits(typed)).toBe(text))

test.each([
  ['0', 0],
  ['007', 7],
  ['1000000000', 1_000_000_000],
  ['1000000001', null],
  ['', null],
  ['-2', null],
  ['1.5', null],
  ['1e3', null],
])('the text "%s" counts as %s', (text, count) => expect(countOf(text)).toBe(count))

test('a code read twice at once is one scan; refused reads do not prolong the wait', () => {
  const isNew = createRepeatGuard()
  const reads = [
    ['629', 1_000],
    ['629', 1_300],
    ['629', 1_499],
    ['629', 1_500],
    ['630', 1_510],
    ['629', 1_520],
  ] as const
  expect(reads.map(([code, at]) => isNew(code, at))).toEqual([true, false, false, true, true, true])
})
