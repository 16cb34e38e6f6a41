import { expect, test } from 'vitest'
import type { OrderDetails } from '../../../api/kestav/orders'
import {
  deliveryCharges,
  type EditLine,
  lineOf,
  linesOfBoth,
  mergedQuickEdit,
  type QuickEditForm,
  quickEditOf,
  quickEditRequest,
  validateQuickEdit,
  withOption,
} from './quickEdit'

const item = { id: 1, product_id: 5, name: 'سماعة', qty: 2, price: 100, total: 200 }
const details = {
  order: { id: 1, customer: ' زينب ', phone: '0770', phone2: '', total: 220, discount_amount: 10, note: ' ' },
  items: [item],
} as OrderDetails
const form = quickEditOf(details)
const [line] = form.lines

test('an order keeps the delivery charges that its total held', () => {
  expect(deliveryCharges(details)).toBe(30)
  expect(deliveryCharges({ ...details, items: [{ ...item, price: 500 }] })).toBe(0)
})

test.each<[string, Partial<QuickEditForm>, string | null]>([
  ['without a phone number', { customer: { ...form.customer, phone: ' ' } }, 'اسم الزبون ورقم الهاتف مطلوبان.'],
  ['without products', { lines: [] }, 'أضف منتجاً واحداً على الأقل وتحقق من الكمية والسعر.'],
  ...[{ productId: 0 }, { quantity: 1.5 }, { quantity: 0 }, { price: 0 }].map(
    (fault): [string, Partial<QuickEditForm>, string] => [
      `with a line of ${JSON.stringify(fault)}`,
      { lines: [{ ...(line as NonNullable<typeof line>), ...fault }] },
      'أضف منتجاً واحداً على الأقل وتحقق من الكمية والسعر.',
    ],
  ),
  ['with too high a discount', { discount: 201 }, 'الخصم يجب أن لا يتجاوز مجموع المنتجات.'],
  ['that costs nothing', { discount: 200 }, null],
])('an order %s', (_name, change, message) => expect(validateQuickEdit({ ...form, ...change }, true)).toBe(message))

test('only who may edit the customer sends one', () => {
  expect(validateQuickEdit({ ...form, customer: { ...form.customer, name: '' } }, false)).toBe(null)
  expect(quickEditRequest(form, false)).toEqual({
    note: null,
    discount_amount: 10,
    items: [{ product_id: 5, qty: 2, price: 100, color: '', sale_mode: 'normal' }],
  })
  expect(quickEditRequest(form, true).customer).toMatchObject({ name: 'زينب', phone: '0770' })
})

test('an option brings its own price, else the product’s; a typed one stays', () => {
  const colors = [
    { name: 'أسود', sale_price: 90 },
    { name: 'أبيض', sale_price: null },
    { name: 'أحمر', sale_price: 95 },
  ]
  const added = lineOf({ id: 7, name: 'شاحن', price: 80, colors } as Parameters<typeof lineOf>[0], 3)
  expect(added).toMatchObject({ option: 'أسود', price: 90, quantity: 1 })
  expect(withOption(added, 'أبيض')).toMatchObject({ option: 'أبيض', price: 80 })
  expect(withOption(added, 'أحمر')).toMatchObject({ option: 'أحمر', price: 95 })
  expect(withOption({ ...added, isPriceGiven: true }, 'أحمر')).toMatchObject({ option: 'أحمر', price: 90 })
})

const withQuantity = (quantity: number, note = form.note) => ({
  ...form,
  note,
  lines: form.lines.map((line) => ({ ...line, quantity })),
})
test.each([
  { name: 'only he has changed the products', mine: withQuantity(3), newest: form, quantity: 3 },
  { name: 'only a colleague has', mine: { ...form, note: 'يتصل' }, newest: withQuantity(4), quantity: 4 },
  { name: 'both have', mine: withQuantity(3), newest: withQuantity(4), quantity: undefined },
  {
    name: 'the colleague is himself',
    lost: [withQuantity(4)],
    mine: withQuantity(5),
    newest: withQuantity(4),
    quantity: 5,
  },
  { name: 'his lost attempt never came', lost: [withQuantity(4)], mine: withQuantity(4), newest: form, quantity: 4 },
])('a quick edit when $name', ({ lost = [], mine, newest, quantity }) => {
  const merged = mergedQuickEdit(form, lost, mine, newest)
  expect(merged?.lines[0]?.quantity).toBe(quantity)
  if (merged) expect(merged.note).toBe(mine.note)
})

test('who is overtaken keeps what he has added, and his changes to lines that the other one left alone', () => {
  const lineWith = (key: number, productId: number, quantity = 1) => ({
    ...(line as EditLine),
    key,
    productId,
    quantity,
  })
  const opened = [lineWith(0, 5), lineWith(1, 6), lineWith(2, 7)]
  const mine = [lineWith(0, 5, 4), lineWith(1, 6, 4), lineWith(3, 8)]
  const newest = [lineWith(0, 5, 2), lineWith(1, 6), lineWith(2, 7), lineWith(3, 9)]
  const both = linesOfBoth(opened, mine, newest)
  expect(both.map(({ productId, quantity }) => [productId, quantity])).toEqual([
    [5, 2],
    [6, 4],
    [9, 1],
    [8, 1],
  ])
  expect(new Set(both.map(({ key }) => key)).size).toBe(4)
})
