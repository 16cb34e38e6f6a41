/*
 * Exercises two client APIs for stock: `stockOperations`, which moves and writes off goods between
 * branches or warehouses, and `stockStorageApi`, which moves them between places inside one
 * branch. Both follow the same protocol. A command carries an `operation_id` that makes a repeat
 * harmless, and a change to an existing document also carries the revision last read, so an
 * outdated one ends in a conflict. The helpers read a fresh revision before each step; tests of
 * stale data reuse an old one on purpose.
 */
import { expect } from 'vitest'
import { quantityOf } from '../../dev/server/company/products'
import { type StockLedger, stockOperations, type TransferPhase } from '../../src/api/kestav/stockOperations'
import { type StoragePhase, stockStorageApi } from '../../src/api/kestav/stockStorage'
import type { Contract } from './world'

/**
 * Each call makes a new id, so spreading `command()` again turns a request into a new operation.
 * Sending the same request object twice repeats the old one.
 */
const command = () => ({ operation_id: crypto.randomUUID(), reason: 'ترتيب المخزون' })

/** Product 3 comes in one form only, and lies in the first branch. */
const PRODUCT = 3
const line = (quantity: number) => ({ product_id: PRODUCT, variant_name: '', quantity })
/**
 * Goes from location 1 to location 2 of the chosen ledger, with keys such as "branch:1" or
 * "warehouse:2".
 */
const transferRequest = (quantity: number, ledger: StockLedger = 'branch') => ({
  ...command(),
  from_location: `${ledger}:1`,
  to_location: `${ledger}:2`,
  lines: [line(quantity)],
})

async function step(id: number, phase: TransferPhase, lines?: { line_id: number; received: number }[]) {
  // The revision changes with the document, so it is read again just before each phase. The helper
  // works on the branch ledger only.
  const { revision } = await stockOperations.transfer('branch', id)
  return stockOperations.transferPhase('branch', id, phase, { ...command(), revision, lines })
}

/**
 * A write-off is tied to the stock revision and the business day. Both are read from the server,
 * so a request built earlier goes stale as soon as the stock changes.
 */
const writeoffRequest = async (quantity: number) => {
  const { revision } = await stockOperations.item('branch', 'branch:1', PRODUCT, '')
  const { today } = await stockOperations.meta('branch')
  return {
    ...command(),
    location_key: 'branch:1',
    ...line(quantity),
    stock_revision: revision,
    business_date: today,
  }
}

export const stockOperationsContract: Contract<typeof stockOperations> = {
  async meta({ signIn }) {
    expect(await stockOperations.meta('branch')).toMatchObject({ kinds: ['branch', 'warehouse'], can_send: true })
    await signIn('hussein.m')
    expect(await stockOperations.meta('branch')).toMatchObject({ can_send: false, can_writeoff: false })
  },

  async item({ company }) {
    const { quantity } = await stockOperations.item('branch', 'branch:1', PRODUCT, '')
    expect(quantity).toBe(quantityOf(company.products.get(PRODUCT), 1))
  },

  async valuation() {
    const one = await stockOperations.valuation('branch', 'branch:1', PRODUCT, '', 1)
    expect(one).toMatchObject({ eligible: true, blocked_reason: '' })
    // More pieces than there are in stock cannot be valued, so the cost is null, not a partial
    // sum.
    const tooMany = await stockOperations.valuation('branch', 'branch:1', PRODUCT, '', 100_000)
    expect(tooMany).toMatchObject({ eligible: false, cost: null })
  },

  async stocks() {
    const all = await stockOperations.stocks('branch', 'branch:1', '')
    // The last argument keeps only the items at or below their minimum. Their total must equal the
    // reorder count in the stats of the full list.
    const low = await stockOperations.stocks('branch', 'branch:1', '', 1, 25, true)
    expect(low.total).toBe(all.stats.reorder)
    for (const row of low.items) expect(row.available).toBeLessThanOrEqual(row.minimum)
    expect((await stockOperations.stocks('warehouse', 'warehouse:1', '')).total).toBeGreaterThan(0)
  },

  async transfers() {
    const { id } = await stockOperations.createTransfer('branch', transferRequest(1))
    // The new transfer is a draft and the only one, so the same document must be missing from the
    // list of sent ones.
    expect(await stockOperations.transfers('branch', '', 'draft')).toMatchObject({ items: [{ id }], total: 1 })
    expect(await stockOperations.transfers('branch', '', 'sent')).toMatchObject({ total: 0 })
  },

  async transfer({ signIn }) {
    const { id } = await stockOperations.createTransfer('branch', transferRequest(1))
    // A draft can be approved or cancelled, but sending has to wait for the approval, even for a
    // user who may do all three.
    const admin = { can_approve: true, can_send: false, can_cancel: true }
    expect(await stockOperations.transfer('branch', id)).toMatchObject(admin)
    await signIn('hussein.m')
    expect(await stockOperations.transfer('branch', id)).toMatchObject({ can_approve: true, can_cancel: false })
  },

  async movements() {
    const { id } = await stockOperations.createTransfer('warehouse', transferRequest(2, 'warehouse'))
    // Goods leave the warehouse on sending, not on approval, so both phases are needed before
    // there is a movement. `step` cannot be used, as it is bound to the branch ledger.
    for (const phase of ['approve', 'send'] as const) {
      const { revision } = await stockOperations.transfer('warehouse', id)
      await stockOperations.transferPhase('warehouse', id, phase, { ...command(), revision })
    }
    const { items } = await stockOperations.movements('warehouse:1', PRODUCT)
    // A movement out is negative and points back to the document that caused it.
    expect(items).toMatchObject([{ quantity: -2, document: 'transfers', document_id: id }])
  },

  async writeoffs() {
    const { id } = await stockOperations.createWriteoff('branch', await writeoffRequest(1))
    expect(await stockOperations.writeoffs('branch', 'branch:1', '')).toMatchObject({ items: [{ id }] })
  },

  async writeoff() {
    const { id } = await stockOperations.createWriteoff('branch', await writeoffRequest(1))
    expect(await stockOperations.writeoff(id)).toMatchObject({ status: 'posted', quantity: 1 })
  },

  async createTransfer() {
    const { available } = await stockOperations.item('branch', 'branch:1', PRODUCT, '')
    // Asks for everything available, so that even one more piece is too many for the second
    // transfer.
    const request = transferRequest(available)
    const { id } = await stockOperations.createTransfer('branch', request)
    // The same request has the same `operation_id`, so the first transfer comes back. A second
    // draft would fail here, as no pieces are left to hold.
    expect(await stockOperations.createTransfer('branch', request)).toMatchObject({ id })
    // The draft holds its pieces back.
    expect(await stockOperations.item('branch', 'branch:1', PRODUCT, '')).toMatchObject({ available: 0 })
    await expect(stockOperations.createTransfer('branch', transferRequest(1))).rejects.toMatchObject({
      kind: 'conflict',
    })
  },

  async transferPhase({ company }) {
    const product = company.products.get(PRODUCT)
    const [from, to] = [quantityOf(product, 1), quantityOf(product, 2)]
    const { id } = await stockOperations.createTransfer('branch', transferRequest(3))
    // Sending a draft that has not been approved is refused.
    await expect(step(id, 'send')).rejects.toMatchObject({ kind: 'conflict' })
    await step(id, 'approve')
    await step(id, 'send')
    // Sending takes the 3 pieces out of the first branch at once, while the second gains them only
    // when they are received.
    expect(quantityOf(product, 1)).toBe(from - 3)
    const [sent] = (await stockOperations.transfer('branch', id)).lines
    const line_id = sent?.id ?? 0
    // Receipts are given by the id of the line, which is why the transfer was read again. One of
    // the 3 pieces arrives and 2 stay open.
    expect(await step(id, 'receive_partial', [{ line_id, received: 1 }])).toMatchObject({
      status: 'partially_received',
    })
    expect(quantityOf(product, 2)).toBe(to + 1)
    const { revision } = await stockOperations.transfer('branch', id)
    // Returning the open pieces sends 2 back, so the first branch ends 1 below where it began: -3
    // + 2.
    const lines = [{ line_id, action: 'return' as const }]
    await stockOperations.transferPhase('branch', id, 'resolve', { ...command(), revision, lines })
    expect(quantityOf(product, 1)).toBe(from - 1)
    // Reuses the revision from before the resolving step, so the document has moved on and the
    // cancellation is refused.
    const stale = stockOperations.transferPhase('branch', id, 'cancel', { ...command(), revision })
    await expect(stale).rejects.toMatchObject({ kind: 'conflict' })
  },

  async createWriteoff({ company }) {
    const product = company.products.get(PRODUCT)
    const before = quantityOf(product, 1)
    const losses = company.books.balance('stock_losses')
    const request = await writeoffRequest(2)
    await stockOperations.createWriteoff('branch', request)
    expect(quantityOf(product, 1)).toBe(before - 2)
    // The loss is booked at the buying price: two pieces cost twice `buy_price`.
    expect(company.books.balance('stock_losses')).toBe(losses + 2 * product.buy_price)
    // The stock has changed since that revision was read.
    const stale = stockOperations.createWriteoff('branch', { ...request, ...command() })
    await expect(stale).rejects.toMatchObject({ kind: 'conflict' })
  },

  async reverseWriteoff({ company }) {
    const product = company.products.get(PRODUCT)
    const before = quantityOf(product, 1)
    const { id } = await stockOperations.createWriteoff('branch', await writeoffRequest(2))
    const { revision, location_key, business_date } = await stockOperations.writeoff(id)
    const request = { ...command(), revision, location_key, business_date }
    // The reply describes the reversing document, with the status `reversal`, while the original
    // one turns to `reversed`. The goods go back into stock.
    expect(await stockOperations.reverseWriteoff(id, request)).toMatchObject({ status: 'reversal' })
    expect(quantityOf(product, 1)).toBe(before)
    expect(await stockOperations.writeoff(id)).toMatchObject({ status: 'reversed' })
  },

  async rule() {
    // Version 0 fits an item that has no rule yet. Saving the rule moves the version on, so the
    // same 0 with a new operation is a conflict below.
    const rule = { ...command(), location_key: 'branch:1', ...line(0), minimum: 500, target: 900, rule_version: 0 }
    await stockOperations.rule('branch', rule)
    const { minimum, suggested } = await stockOperations.item('branch', 'branch:1', PRODUCT, '')
    expect(minimum).toBe(500)
    // With a minimum of 500 and a target of 900 the stock is too low, so the item has to suggest
    // an order.
    expect(suggested).toBeGreaterThan(0)
    await expect(stockOperations.rule('branch', { ...rule, ...command() })).rejects.toMatchObject({ kind: 'conflict' })
  },

  async createWarehouse() {
    const request = { ...command(), name: 'مخزن الموصل', code: 'WH-9', branch_id: 4, warehouse_kind: 'main' as const }
    const { id } = await stockOperations.createWarehouse(request)
    const { locations } = await stockOperations.meta('warehouse')
    expect(locations.map(({ key }) => key)).toContain(`warehouse:${id}`)
  },

  async print({ pages }) {
    const { id } = await stockOperations.createTransfer('branch', transferRequest(1))
    await stockOperations.print('branch', 'transfers', id)
    expect(pages[0]?.text).toContain('تحويل مخزني')
  },

  async pending() {
    expect(await stockOperations.pending()).toMatchObject({ available: true, items: [] })
  },

  async retry({ company, server }) {
    const product = company.products.get(PRODUCT)
    const before = quantityOf(product, 1)
    const request = await writeoffRequest(1)
    // The reply to the next such request is dropped after the server has handled it, so the client
    // sees a network error and cannot know the outcome.
    server.next('POST /api/v1/desktop/stock-operations', { after: 'drop' })
    await expect(stockOperations.createWriteoff('branch', request)).rejects.toMatchObject({ kind: 'network' })
    // The unsettled request is kept under its own `operation_id`, which is what `retry` takes.
    expect((await stockOperations.pending()).items).toMatchObject([{ key: request.operation_id }])
    await stockOperations.retry(request.operation_id)
    // One piece less in total, not two: the retry carries the same id, so the server does not
    // write the goods off again. The request then leaves the pending list.
    expect(quantityOf(product, 1)).toBe(before - 1)
    expect((await stockOperations.pending()).items).toEqual([])
  },
}

const storageCommand = () => ({ operation_id: crypto.randomUUID(), branch_id: 1 })
const place = (code: string) => ({
  ...storageCommand(),
  code,
  name: `رف ${code}`,
  kind: 'storage' as const,
  is_active: true,
})

/**
 * Makes a new place and a draft that moves one piece there from the main place, which has no id
 * and is given as null.
 */
async function draft() {
  const created = await stockStorageApi.createLocation(place('Z-1'))
  const to_location_id = created.id
  const request = {
    ...storageCommand(),
    product_id: PRODUCT,
    variant_name: '',
    quantity: 1,
    from_location_id: null,
    to_location_id,
    reason: 'ترتيب',
  }
  const { id } = await stockStorageApi.createTransfer(request)
  return { id, to_location_id }
}

async function storageStep(id: number, phase: StoragePhase) {
  const { revision, source } = await stockStorageApi.document(id)
  // Only sending takes goods from the source, so only that phase has to prove that it knows the
  // source's current revision.
  const source_revision = phase === 'send' ? source?.revision : undefined
  return stockStorageApi.transferPhase(id, phase, { ...storageCommand(), revision, source_revision })
}

export const stockStorageContract: Contract<typeof stockStorageApi> = {
  async meta() {
    const { places } = await stockStorageApi.meta()
    expect(places[0]).toMatchObject({ id: null, kind: 'main', branch_id: 1 })
  },
  async stocks({ company }) {
    const { items } = await stockStorageApi.stocks(1, null, 1, company.products.get(PRODUCT).sku)
    expect(items).toMatchObject([{ product_id: PRODUCT, location_id: null }])
  },
  async transfers() {
    const { id } = await draft()
    expect(await stockStorageApi.transfers(1)).toMatchObject({ items: [{ id }], total: 1 })
  },
  async document() {
    const { id } = await draft()
    expect(await stockStorageApi.document(id)).toMatchObject({ status: 'draft', source: { location_id: null } })
  },
  async item({ company }) {
    // Null stands for the main place, which has to be counted with the others to reach the
    // branch's whole quantity.
    const places = [null, ...company.branches.rows.slice(0, 2).map(({ id }) => id)]
    const held = await Promise.all(places.map((id) => stockStorageApi.item(1, PRODUCT, '', id)))
    expect(held.reduce((sum, { quantity }) => sum + quantity, 0)).toBe(quantityOf(company.products.get(PRODUCT), 1))
  },
  async createLocation() {
    const request = place('Z-1')
    const { id } = await stockStorageApi.createLocation(request)
    // The same request returns the same place, while a new operation with the code already in use
    // is a conflict.
    expect(await stockStorageApi.createLocation(request)).toMatchObject({ id })
    await expect(stockStorageApi.createLocation(place('Z-1'))).rejects.toMatchObject({ kind: 'conflict' })
  },
  async updateLocation() {
    const created = await stockStorageApi.createLocation(place('Z-1'))
    // The reply comes in more than one shape, and the revision is read only from the one that
    // carries the location.
    const revision = 'location' in created ? created.location.revision : null
    await stockStorageApi.updateLocation(created.id, { ...place('Z-2'), revision })
    // The first update has used up this revision, so sending it again must fail, though the new
    // code itself is free.
    const stale = stockStorageApi.updateLocation(created.id, { ...place('Z-3'), revision })
    await expect(stale).rejects.toMatchObject({ kind: 'conflict' })
  },
  async createTransfer() {
    const { id } = await draft()
    expect((await stockStorageApi.document(id)).quantity).toBe(1)
  },
  async transferPhase({ company }) {
    const { id, to_location_id } = await draft()
    const total = quantityOf(company.products.get(PRODUCT), 1)
    await storageStep(id, 'send')
    // On the way, the piece is not yet at its destination; only the receipt puts it there.
    expect(await stockStorageApi.item(1, PRODUCT, '', to_location_id)).toMatchObject({ quantity: 0 })
    await storageStep(id, 'receive')
    expect(await stockStorageApi.item(1, PRODUCT, '', to_location_id)).toMatchObject({ quantity: 1 })
    // Moving goods between places leaves the branch's own total as it was. Once received, the
    // transfer can no longer be cancelled.
    expect(quantityOf(company.products.get(PRODUCT), 1)).toBe(total)
    await expect(storageStep(id, 'cancel')).rejects.toMatchObject({ kind: 'conflict' })
  },
}
