import { expect, test } from 'vitest'
import { formatHrTime, formatWorkMinutes, toBaghdadDateTimeInput } from './hrTime'

test.each([
  { name: 'with a zone', time: '2025-03-01T22:30:00+00:00', field: '2025-03-02T01:30', text: '2025-03-02 01:30' },
  { name: 'without a zone', time: '2025-03-01 05:30', field: '2025-03-01T08:30', text: '2025-03-01 08:30' },
  { name: 'a date', time: '2025-03-01', field: '2025-03-01T03:00', text: '2025-03-01 03:00' },
  { name: 'no time at all', time: 'غير محدد', field: '', text: 'غير محدد' },
  { name: 'nothing', time: '', field: '', text: '' },
])('a server time $name', ({ time, field, text }) => {
  expect(toBaghdadDateTimeInput(time)).toBe(field)
  expect(formatHrTime(time)).toBe(text)
})

test('working time', () => expect(formatWorkMinutes(125)).toBe('2س 5د'))
