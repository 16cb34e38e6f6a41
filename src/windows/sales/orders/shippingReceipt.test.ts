import { expect, test } from 'vitest'
import { defaultCarrier, pieceLabels, storedShippingCodes, validateShippingCodes } from './shippingReceipt'

test('every piece has a field of its own', () => {
  const items = [
    { name: 'سماعة', qty: 2.7 },
    { name: ' ', qty: 1 },
    { name: 'شاحن', qty: 0 },
  ]
  expect(pieceLabels(items)).toEqual(['سماعة — 1', 'سماعة — 2', 'منتج'])
})

test('the list of stored numbers wins over the single one, and a dash is none', () => {
  expect(storedShippingCodes({ shipping_barcode: '7', shipping_barcodes: ['8', '9'] })).toEqual(['8', '9'])
  expect(storedShippingCodes({ shipping_barcode: '7', shipping_barcodes: [] })).toEqual(['7'])
  expect(storedShippingCodes({ shipping_barcode: '—' })).toEqual([])
})

test.each([
  [null, ['1'], 'اختر شركة النقل.'],
  [1, ['1'.repeat(201)], 'رقم الوصل لا يتجاوز 200 حرف.'],
  [1, [''], 'أدخل باركود الشحن.'],
  [1, ['1', ''], 'أدخل باركود الشحن لكل قطعة.'],
  [1, ['a', 'a'], 'لا يمكن تكرار نفس باركود الشحن.'],
  [1, ['a', 'A'], null],
])('carrier %s, numbers %j: %s', (carrier, codes, message) =>
  expect(validateShippingCodes(carrier, codes)).toBe(message),
)

test('a carrier that is no longer offered is not chosen', () => {
  const carriers = [{ id: 1 }, { id: 2 }]
  expect(defaultCarrier(carriers, { shipping_company_id: 2 }, { shipping_company_id: 1 })).toBe(2)
  expect(defaultCarrier(carriers, { shipping_company_id: 9 }, { shipping_company_id: 1 })).toBe(1)
  expect(defaultCarrier(carriers, { shipping_company_id: 9 }, null)).toBe(null)
  expect(defaultCarrier([{ id: 1 }], undefined, null)).toBe(1)
})
