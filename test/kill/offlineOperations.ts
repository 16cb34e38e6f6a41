import { randomUUID } from 'node:crypto'
import { expect } from 'vitest'
import { moveStock, quantityOf } from '../../dev/server/company/products'
import { differences } from '../../dev/server/finance/figures'
import { vouchersOf } from '../../dev/server/finance/vouchers'
import { hrOf } from '../../dev/server/hr/records'
import { allocationsOf } from '../../dev/server/sales/deviceStock'
import type { KestavRequest } from '../../shared/ipc'
import type { OfflineOperation, OfflineSaleItem } from '../../shared/offline'
import type { Operation, User } from './killTest'

/** Reads as the page does: the server or the device may answer. */
async function read<Data>({ host }: User, path: string, query: KestavRequest['query'] = {}): Promise<Data> {
  const reply = await host.kestav.request({ method: 'GET', path, query })
  if (!reply.ok) throw new Error(`${path}: ${reply.failure}`)
  return reply.data as Data
}

/** Work that waits in the queue of local operations. */
function queued({
  kind,
  save,
  markOf,
  ...operation
}: Pick<Operation, 'name' | 'place' | 'count' | 'check'> & {
  kind: OfflineOperation['kind']
  /** Puts it into the queue. What it tries to send past the queue first, it tells. */
  save(user: User, mark: string, tellTried: () => void): Promise<void>
  /** Knows an entry of the queue again. */
  markOf(entry: OfflineOperation): string | undefined
}): Operation {
  const tried = new Set<string>()
  return {
    ...operation,
    async send(user, mark) {
      await save(user, mark, () => tried.add(mark))
      if (user.random.chance(0.5)) await user.host.offline.synchronize().catch(() => {})
    },
    async finish(user, tell) {
      const { available, operations } = await user.host.offline.synchronize()
      if (!available) throw new Error('the list is not available')
      const own = operations.filter((entry) => entry.kind === kind && markOf(entry))
      for (const entry of own) if (entry.status === 'done') tell(markOf(entry) ?? '')
      const left = own.filter(({ status }) => status !== 'done')
      if (left.length) throw new Error(left.map(({ label, status, error }) => `${label} ${status} ${error}`).join())
      // The user finds these where the server lists them.
      for (const mark of tried) if (await operation.count(user, mark)) tell(mark)
      tried.clear()
    },
  }
}

type Product = { id: number; price: number; quantity: number; has_colors: boolean }

/** A line of something that the device holds; what is missing is reserved first. */
async function heldGoods(user: User): Promise<OfflineSaleItem> {
  const { host, random } = user
  // The first products are being counted: a sale in between would spoil the count.
  const { rows } = await read<{ rows: Product[] }>(user, '/pos/api/products', { page: 3, page_size: 100 })
  const products = new Map(rows.filter((product) => !product.has_colors).map((product) => [product.id, product]))
  const qty = random.between(1, 2)
  let { stock } = await host.offline.status()
  if (stock?.pendingRequest) ({ stock } = await host.offline.resumeStockRequest())
  else if (random.chance(0.05)) ({ stock } = await host.offline.returnStock())
  const held = stock?.rows.find((row) => row.available >= qty && products.has(row.productId))
  if (held) return { product_id: held.productId, qty, price: products.get(held.productId)?.price ?? 0 }
  const { id, price } = random.pick([...products.values()])
  restock(user, id)
  await host.offline.reserveStock([{ product_id: id, qty: random.between(2, 6) }])
  return { product_id: id, qty, price }
}

/** However long the test runs, the branch does not run out. */
function restock({ server: { company } }: User, productId: number): void {
  const product = company.products.get(productId)
  if (quantityOf(product, 1) > 10) return
  const description = 'بضاعة جديدة'
  moveStock(company, { product, branch_id: 1, change: 100, type: 'opening', description })
  const amount = 100 * product.buy_price
  company.books.post({ debit: 'inventory', credit: 'opening', amount, description, branch_id: 1 })
}

/** Sells at the counter. Each sale has a price of its own, by which the server's invoices are told apart. */
export function sale(): Operation {
  const marks = new Map<string, string>()
  const priceOf = (mark: string) => 1_000_000 + Number(/\d+/.exec(mark)?.[0])
  return queued({
    name: 'sale',
    kind: 'pos',
    place: 'POST /api/v1/desktop/sync/pos-sale',
    markOf: ({ id }) => marks.get(id),
    async save(user, mark, tellTried) {
      const { host, server, random } = user
      const line = { ...(await heldGoods(user)), price: priceOf(mark) }
      const [customer] = await read<{ id: number; name: string }[]>(user, '/pos/search-customer', { q: '077' })
      if (!customer) throw new Error('no customer')
      await read(user, '/orders/payment-accounts')
      const id = randomUUID()
      marks.set(id, mark)
      if (random.chance(0.2)) {
        tellTried()
        server.next('POST /pos/create-order', { after: 'drop' })
        const items = [{ ...line, color: '' }]
        const body = { customer_id: customer.id, items, discount_amount: 0, submission_token: id }
        await host.kestav.request({ method: 'POST', path: '/pos/create-order', body })
      }
      await host.offline.savePosSale(id, {
        kind: 'pos',
        customerId: customer.id,
        customerName: customer.name,
        items: [line],
        discount: 0,
        total: line.qty * line.price,
        ...(random.chance(0.5) ? { payment: 'cash', accountId: 1 } : { payment: 'credit', accountId: null }),
      })
    },
    async count({ server }, mark) {
      return server.company.orders.rows.filter(({ items }) => items[0]?.price === priceOf(mark)).length
    },
    check: checkStock,
  })
}

type Allocation = { id: string; quantity: number; used: number; returned: number }

/** Quota, stock and books add up, and no receipt number was given out twice. */
async function checkStock({ host, server: { company } }: User): Promise<void> {
  let { stock } = await host.offline.status()
  if (stock?.pendingRequest) ({ stock } = await host.offline.resumeStockRequest())
  const figures = ({ id, quantity, used, returned }: Allocation) => ({ id, quantity, used, returned })
  const held = stock?.rows.map(figures) ?? []
  const granted = [...allocationsOf(company).values()].map(figures)
  // What is used up goes once the device gets the same goods again.
  const isHeld = ({ id }: Allocation) => held.some((row) => row.id === id)
  expect(held).toEqual(granted.filter((row) => isHeld(row) || row.quantity > row.used + row.returned))
  expect(differences(company)).toEqual({})
  const receipts = company.orders.rows.map(({ note }) => note).filter((note) => note.startsWith('OFF-'))
  expect(new Set(receipts).size).toBe(receipts.length)
}

/** Goods for a supplier, out of the device's quota. */
export const supplierDraft = queued({
  name: 'supplier draft',
  kind: undefined,
  place: 'POST /api/v1/desktop/sync/supplier-sale',
  markOf: ({ label }) => label,
  async save(user, mark) {
    const items = [await heldGoods(user)]
    await user.host.offline.saveSupplierDraft({
      supplierId: 1,
      supplierName: mark,
      items,
      note: mark,
      stockMode: 'reserved',
    })
  },
  async count({ server }, mark) {
    return server.company.supplierPayments.rows.filter(({ note }) => note === mark).length
  },
})

/** A new voucher, sent at once or kept as a draft. */
export function financeDraft(): Operation {
  const marks = new Map<string, string>()
  return queued({
    name: 'voucher',
    kind: 'finance',
    place: 'POST /api/finance/commands',
    markOf: ({ id }) => marks.get(id),
    async save(user, mark, tellTried) {
      await read(user, '/api/finance/meta')
      const id = randomUUID()
      marks.set(id, mark)
      tellTried()
      const body = {
        operation: 'voucher.create',
        idempotency_key: id,
        category: 'other_income',
        amount: 1_000,
        treasury_account_id: 1,
        branch_id: 1,
        transaction_date: '2026-01-05',
        notes: mark,
      }
      const reply = await user.host.kestav.request({ method: 'POST', path: '/api/finance/commands', body })
      if (!reply.ok) throw new Error(reply.failure)
    },
    async count({ server }, mark) {
      return vouchersOf(server.company).rows.filter(({ notes }) => notes === mark).length
    },
  })
}

/** A note in an employee's file. */
export function hrRecord(): Operation {
  const marks = new Map<string, string>()
  return queued({
    name: 'note',
    kind: 'hr',
    place: 'POST /hr/api/commands',
    markOf: ({ id }) => marks.get(id),
    async save({ host, random }, title, tellTried) {
      const id = randomUUID()
      marks.set(id, title)
      // When the disk takes no entry, the command goes to the server without one.
      tellTried()
      const payload = { person_id: random.between(1, 5), kind: 'note', title }
      const body = { id, action: 'resource.record', payload }
      const reply = await host.kestav.request({ method: 'POST', path: '/hr/api/commands', body })
      if (!reply.ok) throw new Error(reply.failure)
    },
    async count({ server }, mark) {
      return hrOf(server.company).resources.rows.filter(({ detail }) => detail.title === mark).length
    },
  })
}
