import { expect } from 'vitest'
import type { Company } from '../../dev/server/company/company'
import { quantityOf } from '../../dev/server/company/products'
import type { Order } from '../../dev/server/company/records'
import { isLive, owedOn, sell, totalOf } from '../../dev/server/company/sales'
import { type OrderListRequest, orders } from '../../src/api/kestav/orders'
import type { Contract } from './world'

const firstPage: OrderListRequest = { tab: 'all', page: 1, pageSize: 10 }

/** The newest order that fits. */
function orderThat(company: Company, fits: (order: Order) => boolean): Order {
  const order = company.orders.rows.findLast(fits)
  if (!order) throw new Error('the company has no such order')
  return order
}
const isUnpaid = (order: Order) => owedOn(order) > 0 && !order.payments.length

/** Cash boxes bear the numbers of their branches. */
const shares = (order: Order, amount: number) => [{ treasury_account_id: order.branch_id, amount }]
const payment = (order: Order, amount: number) => ({
  orderId: order.id,
  mode: 'partial' as const,
  amount,
  deliveryFee: 5_000,
  branchId: order.branch_id,
  allocations: shares(order, amount),
})

export const ordersContract: Contract<typeof orders> = {
  async list({ company, signIn }) {
    // The user starts in one branch.
    const inBranch = company.orders.rows.filter((order) => order.branch_id === 1)
    const newest = await orders.list(firstPage)
    expect(newest).toMatchObject({ total: inBranch.length, rows: { length: 10 } })
    expect(newest.rows[0]?.id).toBe(inBranch.at(-1)?.id)
    expect(newest.total_amount).toBe(inBranch.reduce((sum, order) => sum + totalOf(order), 0))

    const delivered = await orders.list({ ...firstPage, tab: 'delivered', cities: ['بغداد'], deliveryAgent: 'none' })
    expect(delivered.total).toBeGreaterThan(0)
    for (const row of delivered.rows) {
      expect(row).toMatchObject({ status: 'تم التوصيل', city: 'بغداد', delivery_agent_id: null, delivery_agent: '' })
    }
    const wanted = newest.rows[4]
    expect((await orders.list({ ...firstPage, search: ` ${wanted?.phone} ` })).rows[0]?.phone).toBe(wanted?.phone)
    const cheapest = await orders.list({ ...firstPage, sortField: 'total', sortDir: 'asc', amountMin: 0 })
    expect(cheapest.rows.map((row) => row.total)).toEqual(cheapest.rows.map((row) => row.total).sort((a, b) => a - b))
    await signIn('omar.f')
    await expect(orders.list(firstPage)).rejects.toMatchObject({ kind: 'forbidden' })
  },

  async counts() {
    const counts = await orders.counts({ cities: ['بغداد'] })
    const { total } = await orders.list({ ...firstPage, tab: 'shipping', cities: ['بغداد'] })
    expect(counts.shipping).toBe(total)
  },

  async lookups({ company }) {
    expect((await orders.lookups()).shipping_companies).toHaveLength(company.carriers.rows.length)
  },

  async details({ company }) {
    const order = orderThat(company, ({ branch_id }) => branch_id === 1)
    const details = await orders.details(order.id)
    expect(details.order).toMatchObject({ id: order.id, total: totalOf(order) })
    expect(details.items).toHaveLength(order.items.length)
    // Another branch's orders are not this user's business.
    const elsewhere = orderThat(company, ({ branch_id }) => branch_id === 2)
    await expect(orders.details(elsewhere.id)).rejects.toMatchObject({ kind: 'not_found' })
  },

  async quickEdit({ company }) {
    const order = orderThat(company, (order) => order.branch_id === 1 && isUnpaid(order))
    const [item] = order.items
    const product = company.products.get(item?.product_id)
    const before = quantityOf(product, 1) + order.items.reduce((sum, one) => sum + (one === item ? one.quantity : 0), 0)
    const edit = {
      note: 'يتصل قبل الوصول',
      discount_amount: 0,
      items: [{ product_id: product.id, qty: 1, price: 9_000, color: item?.option ?? '', sale_mode: 'normal' }],
      customer: { name: 'زهراء كاظم', phone: '07700000001', phone2: '', city: 'بغداد', address: 'الكرادة' },
    }
    await orders.quickEdit(order.id, edit)
    expect((await orders.details(order.id)).order).toMatchObject({ total: 9_000, customer: 'زهراء كاظم' })
    expect(quantityOf(product, 1)).toBe(before - 1)
    const tooMany = { ...edit, items: edit.items.map((line) => ({ ...line, qty: 100_000 })) }
    expect(await orders.quickEdit(order.id, tooMany)).toMatchObject({ stock_locked: true })
  },

  async changeStatus({ company }) {
    const order = orderThat(company, ({ branch_id, status }) => branch_id === 1 && status === 'تم الطلب')
    expect(await orders.changeStatus([order.id], 'معباة')).toMatchObject({ updated: 1, updated_ids: [order.id] })
    expect(await orders.changeStatus([order.id], 'معباة')).toMatchObject({ updated: 0 })
    expect((await orders.details(order.id)).order.status).toBe('معباة')
  },

  async markReturned({ company }) {
    const order = orderThat(company, ({ branch_id, status }) => branch_id === 1 && status === 'تم التوصيل')
    const placed = orderThat(company, ({ branch_id, status }) => branch_id === 1 && status === 'تم الطلب')
    const product = company.products.get(order.items[0]?.product_id)
    const before = quantityOf(product, 2)
    const result = await orders.markReturned([order.id, placed.id], 2)
    expect(result).toMatchObject({ updated_ids: [order.id], failed: [{ id: placed.id }] })
    expect(quantityOf(product, 2)).toBeGreaterThan(before)
    expect(await orders.markReturned([order.id], 2)).toMatchObject({ updated: 0, skipped: [{ id: order.id }] })
  },

  async setShippingCompany({ company }) {
    const { id } = orderThat(company, (order) => order.branch_id === 1 && isLive(order))
    await orders.setShippingCompany(id, 2)
    expect((await orders.details(id)).order.shipping_company_id).toBe(2)
    await orders.setShippingCompany(id, null)
    expect((await orders.details(id)).order.shipping_company_id).toBeNull()
  },

  async setDeliveryAgent({ company }) {
    const order = orderThat(company, (order) => order.branch_id === 1 && isLive(order))
    await orders.setDeliveryAgent(order.id, 3)
    expect(order.agent_id).toBe(3)
    await orders.setDeliveryAgent(order.id, null)
    expect(order.agent_id).toBeNull()
  },

  async pay({ company, signIn }) {
    const order = orderThat(company, (order) => order.branch_id === 1 && isUnpaid(order))
    const total = totalOf(order)
    const cash = company.books.balance({ treasury: 1 })
    expect((await orders.pay(payment(order, 1_000))).order).toMatchObject({ remaining: total - 1_000 })
    await expect(orders.pay(payment(order, total))).rejects.toMatchObject({ kind: 'validation' })
    const rest = { ...payment(order, 0), mode: 'full' as const, allocations: shares(order, total - 1_000) }
    expect((await orders.pay(rest)).order).toMatchObject({ remaining: 0, payment_status: 'مسدد' })
    expect(company.books.balance({ treasury: 1 })).toBe(cash + total)
    await expect(orders.pay(rest)).rejects.toMatchObject({ kind: 'conflict' })
    await signIn('hussein.m')
    await expect(orders.pay(rest)).rejects.toMatchObject({ kind: 'forbidden' })
  },

  async setShippingBarcodes({ company }) {
    const [first, second] = company.orders.rows.filter((order) => order.branch_id === 1 && order.status === 'تم الطلب')
    if (!first || !second) throw new Error('too few orders')
    expect(await orders.setShippingBarcodes(first.id, 1, ['WB-1', 'WB-2'])).toMatchObject({ status_changed: true })
    expect(await orders.findByBarcode('WB-2')).toBe(first.id)
    await expect(orders.setShippingBarcodes(second.id, 1, ['WB-2'])).rejects.toMatchObject({ kind: 'conflict' })
  },

  async quoteDeliveryFee() {
    expect(await orders.quoteDeliveryFee('بغداد', [{ product_id: 1, qty: 1 }])).toBeGreaterThan(0)
    expect(await orders.quoteDeliveryFee('', [])).toBe(0)
  },

  async branches({ company }) {
    const open = company.branches.rows.filter((branch) => branch.is_active)
    expect((await orders.branches()).branches.map(({ id }) => id)).toEqual(open.map(({ id }) => id))
  },

  async cancel({ company }) {
    const order = sell(company, {
      customer_id: 1,
      branch_id: 1,
      user_id: 1,
      items: [{ product_id: 2, quantity: 1, price: 5_000 }],
    })
    const product = company.products.get(2)
    const before = quantityOf(product, 1)
    await orders.cancel(order.id)
    expect(quantityOf(product, 1)).toBe(before + 1)
    await expect(orders.cancel(order.id)).rejects.toMatchObject({ kind: 'conflict' })
  },

  async history({ company }) {
    const { id } = orderThat(company, ({ branch_id }) => branch_id === 1)
    expect((await orders.history(id)).length).toBeGreaterThan(0)
  },

  async findByBarcode({ company }) {
    const { id } = orderThat(company, ({ branch_id }) => branch_id === 1)
    expect(await orders.findByBarcode(String(id))).toBe(id)
    await expect(orders.findByBarcode('000')).rejects.toMatchObject({ kind: 'not_found' })
  },

  async print({ company, pages }) {
    const { id } = orderThat(company, ({ branch_id }) => branch_id === 1)
    await orders.print([id])
    expect(pages[0]?.text).toContain(String(id))
  },

  async openInKestav({ pages }) {
    await orders.openInKestav(7)
    expect(pages[0]?.path).toBe('/orders/7')
  },
}
