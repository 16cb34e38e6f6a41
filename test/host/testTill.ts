import type { OfflineSaleItem, PosSale } from '../../shared/offline'
import type { TestEngine } from './testEngine'

/** For tests: loads what the point of sale's window loads, so that the device can sell without the server. */
export async function openTill(app: TestEngine): Promise<void> {
  await app.get('/pos/search-customer', { q: app.server.company.customers.get(1).phone })
  await app.get('/pos/api/products', { page: 1, page_size: 100 })
  await app.get('/orders/payment-accounts')
}

/** A line of one of the products without colours, at its price. */
export function goods({ server }: TestEngine, qty: number, place = 0): OfflineSaleItem {
  const plain = server.company.products.rows.filter(({ active, options }) => active && !options[0]?.name)
  const product = plain[place]
  if (!product) throw new Error('the company has too few products')
  return { product_id: product.id, qty, price: product.sale_price }
}

/** A cash sale to the first customer. */
export function saleOf({ server }: TestEngine, items: OfflineSaleItem[], changes: Partial<PosSale> = {}): PosSale {
  return {
    kind: 'pos',
    customerId: 1,
    customerName: server.company.customers.get(1).name,
    items,
    discount: 0,
    total: items.reduce((sum, { qty, price }) => sum + qty * price, 0),
    payment: 'cash',
    accountId: 1,
    ...changes,
  }
}
