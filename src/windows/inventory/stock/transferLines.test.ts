import { expect, test } from 'vitest'
import type { StockRow } from '../../../api/kestav/stockOperations'
import { draftedLines, withNewLines } from './transferLines'

const row = (id: number, product_id: number, variant_name: string, available: number) =>
  ({ id, product_id, variant_name, available }) as StockRow

test.each([
  { name: 'in stock', item: { product_id: 5, quantity: 3 }, gives: [[51, 3]], isShort: false },
  { name: 'of a colour', item: { product_id: 5, quantity: 2, color: 'أحمر' }, gives: [[52, 2]], isShort: false },
  { name: 'less than asked for', item: { product_id: 5, quantity: 30 }, gives: [[51, 4]], isShort: true },
  { name: 'none left', item: { product_id: 6, quantity: 1 }, gives: [], isShort: true },
  { name: 'an unknown colour', item: { product_id: 5, quantity: 1, color: 'أخضر' }, gives: [], isShort: true },
])('a drafted item, $name', ({ item, gives, isShort }) => {
  const found = [[row(61, 6, '', 0), row(51, 5, 'أسود', 4), row(52, 5, 'أحمر', 9)]]
  const drafted = draftedLines([item], found)
  expect(drafted.lines.map(({ row, quantity }) => [row.id, quantity])).toEqual(gives)
  expect(drafted.isShort).toBe(isShort)
})

test('a draft adds what is missing and changes no line', () => {
  const chosen = [{ row: row(51, 5, '', 9), quantity: 2 }]
  const more = [
    { row: row(51, 5, '', 9), quantity: 7 },
    { row: row(61, 6, '', 9), quantity: 1 },
  ]
  expect(withNewLines(chosen, more).map(({ row, quantity }) => [row.id, quantity])).toEqual([
    [51, 2],
    [61, 1],
  ])
})
