import { afterEach, expect, test } from 'vitest'
import { formatClock, formatDateTime, formatNumber, formatTime, parseDisplayTime } from './format'
import { TimeFormatStore } from './state/timeFormat'

const { setFormat } = TimeFormatStore.getState()
afterEach(() => setFormat('12'))

test.each([
  [1_234_567, '1,234,567'],
  [2.5, '2.5'],
  [1.23456, '1.235'],
])('%d as %s', (value, text) => expect(formatNumber(value)).toBe(text))

test.each([
  { name: 'no zone: UTC', value: '2024-05-01 10:00:00', in12: '2024-05-01 01:00 م', in24: '2024-05-01 13:00' },
  { name: 'next day', value: '2024-05-01T22:30:00Z', in12: '2024-05-02 01:30 ص', in24: '2024-05-02 01:30' },
  { name: 'midnight', value: '2024-05-01T21:05:00.123456Z', in12: '2024-05-02 12:05 ص', in24: '2024-05-02 00:05' },
  { name: 'own offset', value: '2024-05-01 10:00:00+0300', in12: '2024-05-01 10:00 ص', in24: '2024-05-01 10:00' },
  { name: 'milliseconds', value: 0, in12: '1970-01-01 03:00 ص', in24: '1970-01-01 03:00' },
  { name: 'a plain date', value: '2024-05-01', in12: '2024-05-01', in24: '2024-05-01' },
  { name: 'nothing', value: '', in12: '—', in24: '—' },
  { name: 'null', value: null, in12: '—', in24: '—' },
])('date and time in Baghdad, $name', ({ value, in12, in24 }) => {
  expect(formatDateTime(value)).toBe(in12)
  setFormat('24')
  expect(formatDateTime(value)).toBe(in24)
})

test.each(['فرع 12', 'Branch 12', '12', '10:30', '2024-05-01 فرع'])('%s is no time', (text) => {
  expect(parseDisplayTime(text)).toBeNull()
  expect(formatTime(text)).toBe(text)
})

test.each([
  ['00:15', '12:15 ص', '00:15'],
  ['12:00', '12:00 م', '12:00'],
  ['23:59:59', '11:59 م', '23:59'],
  ['24:00', '24:00', '24:00'],
  ['9:05', '9:05', '9:05'],
])('the wall clock %s', (text, in12, in24) => {
  expect(formatClock(text)).toBe(in12)
  setFormat('24')
  expect(formatClock(text)).toBe(in24)
})
