import { expect, test } from 'vitest'
import { createSight } from './cameraCodes'

/** One look every quarter of a second. */
function codesRead(...seen: [code: string | null, seconds: number][]) {
  const isNew = createSight()
  const read: string[] = []
  let now = 50
  for (const [code, seconds] of seen) {
    for (let look = 0; look < seconds * 4; look++) {
      now += 250
      if (isNew(code, now)) read.push(code as string)
    }
  }
  return read
}

test.each([
  { name: 'held steady', seen: [['629', 5]], read: ['629'] },
  {
    name: 'taken away for long enough',
    seen: [
      ['629', 1],
      [null, 1.5],
      ['629', 1],
    ],
    read: ['629', '629'],
  },
  {
    name: 'lost for a moment',
    seen: [
      ['629', 1],
      [null, 0.75],
      ['629', 1],
    ],
    read: ['629'],
  },
  {
    name: 'changed',
    seen: [
      ['629', 0.25],
      ['630', 0.25],
      ['629', 0.25],
    ],
    read: ['629', '630', '629'],
  },
] as { name: string; seen: [string | null, number][]; read: string[] }[])('a code that is $name', ({ seen, read }) =>
  expect(codesRead(...seen)).toEqual(read),
)
