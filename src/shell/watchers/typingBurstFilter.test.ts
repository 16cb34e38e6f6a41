import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createTypingBurstFilter } from './typingBurstFilter'

/** Just enough of an element for the filter: a text field that nothing silences. */
class Field {
  closest(selector: string) {
    return selector.startsWith('input') ? this : null
  }
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('Element', Field)
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test.each([
  { name: 'a person: one sound a key', gaps: [150, 150, 150, 150], sounds: 5 },
  { name: 'two quick keys: both', gaps: [20], sounds: 2 },
  { name: 'a scanner: none', gaps: [10, 10, 10, 10, 10, 10, 10], sounds: 0 },
])('$name', ({ gaps, sounds }) => {
  const play = vi.fn()
  const filter = createTypingBurstFilter(play)
  const field = new Field()
  let timeStamp = 1000
  const press = (key: string) => filter.key({ key, timeStamp, target: field } as unknown as KeyboardEvent)
  press('a')
  for (const gap of gaps) {
    vi.advanceTimersByTime(gap)
    timeStamp += gap
    press('a')
  }
  vi.advanceTimersByTime(100)
  expect(play).toHaveBeenCalledTimes(sounds)
})
