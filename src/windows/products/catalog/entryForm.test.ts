import { expect, test } from 'vitest'
import { entryToForm, refill, textToAttributes } from './entryForm'
import { importType } from './importFile'
import { isBarcode } from './lookupText'

test('specifications are lines with a name and a value', () => {
  expect(textToAttributes('الدقة: 4K\r\nبلا نقطتين\n: قيمة\nاسم:\nالمنفذ: HDMI: 2.1\nالدقة: 8K')).toEqual({
    الدقة: '8K',
    المنفذ: 'HDMI: 2.1',
  })
})

test('a newer record fills only what the user left alone', () => {
  const filled = entryToForm({ canonical_name: 'قديم', brand: 'أ' })
  const form = { ...filled, brand: 'ب' }
  const next = entryToForm({ canonical_name: 'جديد', brand: 'ج' })
  expect(refill({ filled, form }, next).form).toMatchObject({ canonical_name: 'جديد', brand: 'ب' })
})

test.each([
  ['12345678', true],
  ['1234567', false],
  ['1234567A', false],
])('%s as a barcode: %s', (code, expected) => expect(isBarcode(code)).toBe(expected))

test.each([
  ['قائمة.CSV', 'text/csv'],
  ['a.b.xlsx', 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'],
  ['a.xls', undefined],
  ['readme', undefined],
])('the type of %s', (name, type) => expect(importType(name)).toBe(type))
