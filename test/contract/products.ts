import { expect } from 'vitest'
import { type ImageUpload, type NewProductFields, products } from '../../src/api/kestav/products'
import type { Contract } from './world'

const picture = (name: string): ImageUpload => ({ name, type: 'image/png', data: new TextEncoder().encode(name) })

const newProduct = (changes: Partial<NewProductFields> = {}): NewProductFields => ({
  name: 'قميص قطن',
  sku: 'SHIRT-1',
  barcode: '9990001112223',
  buy_price: 8_000,
  sale_price: 12_000,
  exchange_sale_price: 0,
  pos_visible: true,
  store_visible: false,
  low_stock_threshold: 2,
  category: 'ملابس',
  brand: '',
  unit: 'قطعة',
  description: '',
  active: true,
  opening_stock: 7,
  ...changes,
})

const option = (name: string, qty: number) => ({
  name,
  attributes: { اللون: name },
  qty,
  active: true,
  buy_price: null,
  sale_price: null,
})
const options = (expected_stock: number, rows: object[]) => JSON.stringify({ axes: ['اللون'], rows, expected_stock })

export const productsContract: Contract<typeof products> = {
  async list() {
    const { rows, stats, total } = await products.list({ page: 1, pageSize: 20 })
    expect(rows).toHaveLength(20)
    expect(total).toBe(stats.total)
    const out = await products.list({ page: 1, pageSize: 20, stock: 'out' })
    expect(out.total).toBe(stats.out)
    const dear = await products.list({ page: 1, pageSize: 20, sortField: 'sale_price', sortDir: 'desc' })
    expect(dear.rows[0]?.sale_price).toBeGreaterThanOrEqual(dear.rows[19]?.sale_price ?? 0)
    const category = rows[0]?.category
    const sameCategory = await products.list({ page: 1, pageSize: 20, category })
    expect(new Set(sameCategory.rows.map((row) => row.category))).toEqual(new Set([category]))
  },

  async movements() {
    expect((await products.movements(1)).at(-1)).toMatchObject({ type: 'opening', type_ar: 'رصيد افتتاحي' })
  },

  async details({ company }) {
    const withOptions = company.products.rows.find((product) => product.options.length > 1)
    const details = await products.details(withOptions?.id ?? 0)
    expect(details).toMatchObject({ has_colors: true, option_axes: ['اللون'] })
    await expect(products.details(999_999)).rejects.toMatchObject({ kind: 'not_found' })
  },

  async create({ signIn, server }) {
    const rows = [option('أسود', 3), option('أبيض', 4)]
    const { product_id } = await products.create(
      newProduct({ product_options: options(0, rows), colors: rows.map(({ name, qty }) => ({ name, qty })) }),
      picture('main'),
      [{ name: 'أبيض', upload: picture('white') }],
    )
    const created = await products.details(product_id)
    expect(created).toMatchObject({ current_stock: 7, active: true, store_visible: false })
    expect(created.colors.map(({ name, qty }) => [name, qty])).toEqual([
      ['أسود', 3],
      ['أبيض', 4],
    ])
    const image = await fetch(server.url + created.colors[1]?.image_url, { headers: { cookie: server.signIn() } })
    expect(await image.text()).toBe('white')

    await expect(products.create(newProduct())).rejects.toMatchObject({ kind: 'conflict' })
    const hidden = await products.create(newProduct({ sku: 'B', barcode: '', active: false }))
    expect(await products.details(hidden.product_id)).toMatchObject({ active: false, current_stock: 7 })
    await signIn('ali.h')
    await expect(products.create(newProduct({ sku: 'C', barcode: '' }))).rejects.toMatchObject({ kind: 'forbidden' })
  },

  async update({ signIn }) {
    const { product_id } = await products.create(newProduct())
    await products.update(product_id, { description: 'جديد', active: false })
    expect(await products.details(product_id)).toMatchObject({
      description: 'جديد',
      active: false,
      pos_visible: true,
      name: 'قميص قطن',
    })
    // All pieces have to be handed out when a product gets options.
    const split = (qty: number) => ({ product_options: options(7, [option('أسود', 5), option('أبيض', qty)]) })
    await expect(products.update(product_id, split(1))).rejects.toMatchObject({ kind: 'validation' })
    await products.update(product_id, split(2))
    const { colors, current_stock } = await products.details(product_id)
    expect(colors.map(({ qty }) => qty)).toEqual([5, 2])
    expect(current_stock).toBe(7)
    await signIn('hussein.m')
    await expect(products.update(product_id, { sale_price: 1 })).rejects.toMatchObject({ kind: 'forbidden' })
  },

  async adjustStock() {
    const { product_id } = await products.create(newProduct())
    expect(await products.adjustStock(product_id, -2, 'تلف')).toMatchObject({ new_quantity: 5 })
    await expect(products.adjustStock(product_id, -6, 'تلف')).rejects.toMatchObject({ kind: 'conflict' })
  },

  async openInKestav({ pages }) {
    await products.openInKestav(7)
    expect(pages[0]?.path).toBe('/inventory/report/7')
  },
}
