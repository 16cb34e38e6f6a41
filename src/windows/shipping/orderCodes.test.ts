import { expect, test } from 'vitest'
import { parseManifestCsv, splitOrderCodes } from './orderCodes'
import { buildDeliveredAllocation } from './settlement'
import { normalizeShipmentClass } from './shipmentClasses'

test('codes are read from anything that people paste', () => {
  expect(splitOrderCodes('#101، 102;103\n104 ,,#')).toEqual(['101', '102', '103', '104'])
})

test.each([
  [
    'a file with a heading and quoted numbers',
    '\uFEFFرقم الطلب,المبلغ\r\n101,5000\n"#102";x\n\n103',
    ['101', '102', '103'],
  ],
  ['a first line that is a number', '100\n007', ['100', '007']],
  ['a heading alone', 'الطلب\n', []],
  ['words below the heading, for the server to refuse', 'الطلب\nabc', ['abc']],
])('%s', (_name, text, numbers) => expect(parseManifestCsv(text)).toEqual(numbers))

test.each([
  [' Delivered ', 'واصل'],
  ['ملغي', 'راجع'],
  ['delivered', ''],
  [null, ''],
])('the reported word "%s" is classified as "%s"', (word, name) => expect(normalizeShipmentClass(word)).toBe(name))

test('a delivered order gets at most what it owes', () => {
  const orders = [1, 2, 3, 4, 5].map((id) => ({ id, remaining: 500, word: id === 5 ? 'راجع' : 'واصل' }))
  const allocation = buildDeliveredAllocation(orders, ({ word }) => normalizeShipmentClass(word), {
    2: 300,
    3: 800,
    4: 0,
  })
  expect(allocation).toEqual({ 1: 500, 2: 300, 3: 500, 4: 0 })
})
