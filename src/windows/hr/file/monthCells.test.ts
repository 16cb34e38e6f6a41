import { expect, test } from 'vitest'
import { monthCells, weekCount, weekOf } from './monthCells'

const month = (name: string, length: number) =>
  Array.from({ length }, (_, index) => ({ date: `${name}-${String(index + 1).padStart(2, '0')}` }))

test.each([
  { name: 'a month that begins on Monday', days: month('2026-06', 30), blanks: 0, weeks: 5 },
  { name: 'a month that begins on Sunday', days: month('2026-03', 31), blanks: 6, weeks: 6 },
  { name: 'no days yet', days: [], blanks: 0, weeks: 0 },
])('$name', ({ days, blanks, weeks }) => {
  const cells = monthCells(days)
  expect(cells.filter((cell) => cell === null)).toHaveLength(blanks)
  expect(weekCount(cells)).toBe(weeks)
  if (weeks) expect(weekOf(cells, 2)[0]).toEqual(days[7 - blanks])
})
