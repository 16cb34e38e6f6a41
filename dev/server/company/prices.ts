/*
 * Changes sale prices and keeps a history of them for each company. setPrice writes the new price
 * to the product and passes the old one to recordPrice, which adds a row to the company's table.
 * Code that has already changed the product itself calls recordPrice directly, afterwards and with
 * the earlier price.
 */
import { type Company, partOf } from './company'
import type { Product } from './records'
import { Table } from './tables'
import { timestamp } from './time'

type PriceSource = 'batch' | 'auto_rule' | 'promotion_start' | 'promotion_end' | 'manual'

/** What became of the products' sale prices. */
export const priceChangesOf = partOf(
  () =>
    new Table<{
      id: number
      product_id: number
      old_price: number
      new_price: number
      source: PriceSource
      reason: string
      at: string
    }>(),
)

/** Notes that a product's price is no longer the one before. */
export function recordPrice(company: Company, product: Product, before: number, source: PriceSource, reason = '') {
  const { id: product_id, sale_price: new_price } = product
  // An unchanged price leaves no row, so setting 5,000 over 5,000 adds nothing to the history.
  if (new_price !== before)
    priceChangesOf(company).add({
      product_id,
      old_price: before,
      new_price,
      source,
      reason,
      at: timestamp(company.now()),
    })
}

export function setPrice(company: Company, product: Product, price: number, source: PriceSource, reason = '') {
  // Taken before the assignment, because recordPrice reads the new price from the product.
  const { sale_price } = product
  product.sale_price = price
  recordPrice(company, product, sale_price, source, reason)
}
