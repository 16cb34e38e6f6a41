/*
 * Checks the log of stock movements through its client: the filtered list, the CSV export and the
 * printed page. The list is tested on an adjustment made just before, while the other two look for
 * the name of a product from the company's data.
 */
import { expect } from 'vitest'
import { type InventoryActivityFilter, inventoryActivity } from '../../src/api/kestav/inventoryActivity'
import { products } from '../../src/api/kestav/products'
import type { Contract } from './world'

const everything: InventoryActivityFilter = {
  page: 1,
  pageSize: 25,
  search: '',
  branch: '',
  direction: '',
  from: '',
  to: '',
}

export const inventoryActivityContract: Contract<typeof inventoryActivity> = {
  async list({ signIn }) {
    await products.adjustStock(2, 5, 'جرد الرف')
    const { items } = await inventoryActivity.list({ ...everything, productId: 2, direction: 'in' })
    // The adjustment is the latest movement of this product, so it comes first.
    expect(items[0]).toMatchObject({ product_id: 2, quantity: 5, reason: 'جرد الرف', actor_name: 'زينب كاظم' })
    const sales = await inventoryActivity.list({ ...everything, branch: '1', direction: 'out' })
    // The set folds the rows into their distinct pairs, so one stray branch or direction would
    // show up as a second entry.
    expect(new Set(sales.items.map((row) => `${row.branch_id} ${row.direction}`))).toEqual(new Set(['1 out']))
    await signIn('hussein.m')
    // Hussein may read the log, but the answer tells the screen to leave out costs.
    expect(await inventoryActivity.list(everything)).toMatchObject({ can_view_cost: false })
  },

  async export({ company }) {
    const { content, filename } = await inventoryActivity.export({ ...everything, productId: 2 })
    expect(content).toContain(company.products.get(2).name)
    expect(filename).toMatch(/\.csv$/)
  },

  async print({ company, pages }) {
    await inventoryActivity.print({ ...everything, productId: 2 })
    expect(pages[0]?.text).toContain(company.products.get(2).name)
  },
}
