import { expect, test } from 'vitest'
import { ean13CheckDigit, generateBarcode } from './barcode'
import { emptyProductForm, productFormDiff, profitOf } from './productForm'
import { imageProblem } from './productImages'
import { addAttribute, addOption, type OptionRow, optionsOverNewest } from './productOptions'

const row = (name: string, more: Partial<OptionRow> = {}): OptionRow => ({
  name,
  attributes: { اللون: name },
  qty: 0,
  active: true,
  buy_price: null,
  sale_price: null,
  ...more,
})
const rowsOf = (count: number) => Array.from({ length: count }, (_, index) => row(`لون ${index}`))

type Typed = { axes: string[]; typed: Record<string, string> }

test.each<Typed & { name: string; made: string }>([
  { name: 'a colour alone', axes: ['اللون'], typed: { اللون: ' Black ' }, made: 'Black' },
  {
    name: 'two attributes',
    axes: ['اللون', 'المقاس'],
    typed: { اللون: 'Black', المقاس: '42' },
    made: 'اللون: Black / المقاس: 42',
  },
  { name: 'any other attribute', axes: ['الحجم'], typed: { الحجم: '50 مل' }, made: 'الحجم: 50 مل' },
])('$name names the option', ({ axes, typed, made }) => {
  expect(addOption({ axes, rows: [] }, typed, 10)).toMatchObject({ rows: [{ name: made, qty: 10 }] })
})

test.each<Typed & { name: string; rows: OptionRow[]; says: string }>([
  { name: 'a value is missing', axes: ['اللون', 'المقاس'], rows: [], typed: { اللون: 'Black' }, says: 'أدخل قيمة' },
  {
    name: 'it exists in other letters',
    axes: ['اللون'],
    rows: [row('Black')],
    typed: { اللون: 'BLACK' },
    says: 'مكرر',
  },
  { name: 'there are 40', axes: ['اللون'], rows: rowsOf(40), typed: { اللون: 'x' }, says: '40' },
  {
    name: 'its name is too long',
    axes: ['اللون', 'المقاس', 'الحجم'],
    rows: [],
    typed: { اللون: 'x'.repeat(32), المقاس: 'x'.repeat(32), الحجم: 'x' },
    says: 'اختصر',
  },
])('no option when $name', ({ axes, rows, typed, says }) => {
  expect(addOption({ axes, rows }, typed, 0)).toContain(says)
})

test('a new attribute hides what is stored and keeps the names', () => {
  const stored = row('أسود', { id: 7, governorate_sale_price: 500 })
  expect(addAttribute({ axes: ['اللون'], rows: [stored, row('أبيض')] }, 'المقاس').rows).toEqual([
    { ...stored, active: false, attributes: { اللون: 'أسود', المقاس: 'غير محدد' } },
    row('أبيض', { attributes: { اللون: 'أبيض', المقاس: 'غير محدد' } }),
  ])
})

test('edited options are laid over the newest, and what a lost save has added is not added again', () => {
  const stored = { id: 7, name: 'أسود', qty: 8, image_url: '', active: true, buy_price: 10, sale_price: 20 }
  const mine = {
    axes: ['اللون'],
    rows: [row('أسود', { ...stored, sale_price: 25 }), row('أبيض', { qty: 2, source_id: 7 }), row('أحمر', { qty: 1 })],
    expected_stock: 8,
  }
  const colors = [
    { ...stored, qty: 6, buy_price: 12 },
    { ...stored, id: 8, name: 'أبيض', qty: 2 },
  ]
  const newest = optionsOverNewest(mine, { current_stock: 8, colors: [stored] }, { current_stock: 8, colors })
  expect(newest.rows).toMatchObject([
    { id: 7, qty: 6, buy_price: 12, sale_price: 25 },
    { id: 8, qty: 2 },
    { name: 'أحمر', qty: 1 },
  ])
})

test('an edit sends what changed, trimmed', () => {
  const changed = { ...emptyProductForm, name: ' شاشة ', storeVisible: false, exchangePrice: 5, openingStock: 9 }
  expect(productFormDiff(emptyProductForm, changed)).toEqual({
    name: 'شاشة',
    store_visible: false,
    exchange_sale_price: 5,
  })
})

test.each([
  [1000, 1250, { profit: 250, margin: 25 }],
  [3, 4, { profit: 1, margin: 33.3 }],
  [0, 500, { profit: 500, margin: null }],
  [500, 400, { profit: -100, margin: -20 }],
])('bought for %i and sold for %i', (buyPrice, salePrice, expected) =>
  expect(profitOf({ buyPrice, salePrice })).toEqual(expected),
)

test('a made barcode is a valid EAN-13 code of the shop', () => {
  expect(ean13CheckDigit('400638133393')).toBe(1)
  expect(generateBarcode(() => 0.999)).toMatch(/^29\d{11}$/)
})

test.each([
  ['image/jpeg', 8 * 1024 * 1024, null],
  ['image/jpeg', 8 * 1024 * 1024 + 1, 'حجم الصورة أكبر من 8 ميغابايت.'],
  ['image/heic', 10, 'الصورة يجب أن تكون PNG أو JPG أو WEBP.'],
])('a picture %s of %i bytes', (type, size, problem) => expect(imageProblem({ type, size })).toBe(problem))
