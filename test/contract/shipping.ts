/*
 * Exercises the client's `shipping` API, from handing orders to carriers and agents through
 * settlements, receipts and returned parcels. Test orders are sold directly on the sample company,
 * then moved on through the API. The tests read the same order, product and ledger objects that
 * the server changes, so effects can be checked without another request. `settlement` prepares the
 * usual starting point: orders with carrier 1, placed on a settlement and classified, but not yet
 * approved. Approval is what books the money and moves the orders on.
 */
import { expect } from 'vitest'
import type { Company } from '../../dev/server/company/company'
import { quantityOf } from '../../dev/server/company/products'
import type { Order } from '../../dev/server/company/records'
import { owedOn, payOrder, sell, totalOf } from '../../dev/server/company/sales'
import { differences } from '../../dev/server/finance/figures'
import { type ManifestFilter, type ManifestSelections, shipping } from '../../src/api/kestav/shipping'
import type { Contract, World } from './world'

const openSettlements: ManifestFilter = { state: 'open', kind: 'settlement', search: '', carrierId: 1 }

/** New orders of one piece each, ready to be sent. */
const newOrders = (company: Company, count: number): Order[] =>
  Array.from({ length: count }, (_, place) =>
    sell(company, {
      customer_id: 1,
      branch_id: 1,
      user_id: 1,
      items: [{ product_id: 1, quantity: 1, price: 20_000 + place * 1_000 }],
    }),
  )

/** A settlement with the first carrier, over new orders that it carries. */
async function settlement({ company }: World, classes: ManifestSelections[string][]) {
  // One order is made for each class, in the same order, so `orders[0]` is classified by
  // `classes[0]`. Callers rely on this when they take the orders apart by position.
  const orders = newOrders(company, classes.length)
  const ids = orders.map((order) => order.id)
  // The handover comes first, as the settlement covers orders that carrier 1 already holds.
  await shipping.handover(1, ids)
  // The spaces around the reference are deliberate: the receipts test expects it back as plain
  // "C-7".
  const { manifest } = await shipping.createSettlement({ carrier_id: 1, reference: ' C-7 ', date: '2026-01-05' })
  await shipping.addRows(manifest.id, ids.map(String))
  const selections = Object.fromEntries(ids.map((id, place) => [id, classes[place] ?? '']))
  // The manifest from this last reply is the one returned, because its `expected_net` and `ready`
  // take the classes into account. The reply to `createSettlement` was made before there were any
  // rows.
  const saved = await shipping.saveSelections(manifest.id, selections)
  return { orders, id: manifest.id, manifest: saved.manifest }
}

const cash = { treasury_account_id: 1, payment_method: 'cash' } as const

export const shippingContract: Contract<typeof shipping> = {
  async meta({ signIn }) {
    expect(await shipping.meta()).toMatchObject({ can_approve: true, can_manage: true, carriers: { length: 4 } })
    await signIn('ali.h')
    await expect(shipping.meta()).rejects.toMatchObject({ kind: 'forbidden' })
  },

  async overview() {
    const { cards } = await shipping.overview()
    const { rows } = await shipping.carriers()
    // The card on the overview must equal the sum of what the single carriers owe, so the two
    // endpoints cannot drift apart.
    expect(cards.carriers_due.amount).toBe(rows.reduce((sum, row) => sum + row.due, 0))
    expect(cards.open_manifests.count).toBeGreaterThan(0)
    expect(cards.returns.count).toBeGreaterThan(0)
  },

  async carriers() {
    const { rows } = await shipping.carriers()
    expect(rows).toHaveLength(4)
    expect(rows[0]?.stats.total.count).toBeGreaterThan(0)
  },

  async carrier() {
    const profile = await shipping.carrier(1)
    // The profile's balance and the statement's balance come from separate calls and must be the
    // same number.
    const { balance } = await shipping.statement('carriers', 1)
    expect(profile.balance).toBe(balance)
    expect(profile.received_total).toBeGreaterThan(0)
    await expect(shipping.carrier(99)).rejects.toMatchObject({ kind: 'not_found' })
  },

  async agents({ company }) {
    expect((await shipping.agents()).rows).toHaveLength(company.agents.rows.length)
  },

  async duplicateAgents() {
    const { rows } = await shipping.duplicateAgents()
    expect(rows).toMatchObject([{ primary_id: 1, can_merge: true, duplicates: [{ blocker: '' }] }])
  },

  async mergeAgents({ company, signIn }) {
    // The sample company's last agent is the duplicate of agent 1.
    const double = company.agents.rows.at(-1)?.id ?? 0
    // Collected before the merge, because the merge rewrites `agent_id` on these same order
    // objects; filtering afterwards would find none of them.
    const moved = company.orders.rows.filter((order) => order.agent_id === double)
    expect(await shipping.mergeAgents(1, [double])).toMatchObject({ invoices_moved: moved.length })
    expect(moved.every((order) => order.agent_id === 1)).toBe(true)
    expect((await shipping.duplicateAgents()).rows).toEqual([])
    // A repeated merge is a conflict, since the duplicate has already been merged away. The same
    // call by a user without the right gives `forbidden` instead, so the right is checked before
    // the state.
    await expect(shipping.mergeAgents(1, [double])).rejects.toMatchObject({ kind: 'conflict' })
    await signIn('noor.s')
    await expect(shipping.mergeAgents(1, [double])).rejects.toMatchObject({ kind: 'forbidden' })
  },

  async agent() {
    const { custody } = await shipping.agent(1)
    // Custody has two parts that must add up: what the agent has claimed and what is settled but
    // still outstanding. If `custody` is missing, the left side is undefined and the test fails
    // instead of comparing 0 with 0.
    expect(custody?.in_custody).toBe((custody?.claimed_amount ?? 0) + (custody?.settled_outstanding ?? 0))
  },

  async agentPortal({ company }) {
    const ids = newOrders(company, 1).map((order) => order.id)
    // Handing an order to agent 5 does not by itself add to the portal's count, which stays at 0.
    await shipping.agentReport(5, ids)
    expect(await shipping.agentPortal(5)).toMatchObject({ count: 0, can_approve: true })
  },

  async orders({ company }) {
    const [order] = newOrders(company, 1)
    if (!order) throw new Error('no order')
    await shipping.handover(2, [order.id])
    const { stats } = await shipping.carrier(2)
    const inTransit = await shipping.orders('carriers', 2, 'transit', '', 1)
    // The total of the list has to match the count in the carrier's stats, although a page holds
    // at most 25 rows.
    expect(inTransit).toMatchObject({ page_size: 25, total: stats.transit.count })
    expect(inTransit.rows[0]?.id).toBe(order.id)
    // The padded id must still find the order, so the search text is trimmed, and a search by id
    // gives just that one order.
    expect((await shipping.orders('carriers', 2, 'all', ` ${order.id} `, 1)).rows).toMatchObject([{ id: order.id }])
  },

  async statement(world) {
    const before = await shipping.statement('carriers', 1)
    const { id, orders } = await settlement(world, ['واصل'])
    // An allocation covers the cash and the fee together: 10,000 received plus the 5,000 fee
    // settles 15,000 of the order's 20,000. The last 5,000 stays on the carrier's balance.
    await shipping.approve(id, { ...cash, received_amount: 10_000, allocations: { [orders[0]?.id ?? 0]: 15_000 } })
    const after = await shipping.statement('carriers', 1)
    // 20,000 collected; 5,000 kept as the fee and 10,000 handed over.
    expect(after.balance).toBe(before.balance + 5_000)
    // The order of the lines is checked too: collection, fee, then the money received. Added up
    // they give 5,000, the same rise as in the balance.
    expect(after.lines.slice(-3).map(({ debit, credit }) => debit - credit)).toEqual([20_000, -5_000, -10_000])
  },

  async lookup({ company }) {
    const [order] = newOrders(company, 1)
    // Set straight on the record, which the server shares, so the lookup can find the order by
    // this waybill.
    if (order) order.waybills = ['WB-9']
    expect(await shipping.lookup(['WB-9', 'nothing'])).toMatchObject({
      found: [{ id: order?.id, code: 'WB-9' }],
      missing: ['nothing'],
    })
  },

  async manifests() {
    const { rows } = await shipping.manifests(openSettlements)
    expect(rows.length).toBeGreaterThan(0)
    for (const row of rows) expect(row).toMatchObject({ executed: false, kind: 'settlement', carrier_id: 1 })
    const number = rows[0]?.number ?? ''
    // The search covers any state and kind here, and the spaces around the number must not matter.
    const named = await shipping.manifests({ state: 'all', kind: '', search: ` ${number} ` })
    expect(named.rows.map((row) => row.number)).toEqual([number])
  },

  async manifest() {
    const { rows } = await shipping.manifests({ state: 'executed', kind: 'settlement', search: '' })
    const { manifest } = await shipping.manifest(rows[0]?.id ?? 0)
    // An executed settlement carries its receipt number in the ledger details.
    expect(manifest.meta).toMatchObject({ ledger: { receipt_number: expect.stringContaining('SR-') } })
    await expect(shipping.manifest(9_999)).rejects.toMatchObject({ kind: 'not_found' })
  },

  async createSettlement({ signIn }) {
    // Read before the settlement is made, because creating one from the portal takes up the orders
    // reported there and leaves the count at 0. Each of those orders must arrive with a selection
    // already in place.
    const reported = await shipping.agentPortal(1)
    const { manifest } = await shipping.createSettlement({ agent_id: 1, from_portal: true, reference: '', date: '' })
    expect(manifest).toMatchObject({ kind: 'settlement', agent_id: 1, orders_count: reported.count })
    expect(Object.keys(manifest.selections)).toHaveLength(reported.count)
    expect((await shipping.agentPortal(1)).count).toBe(0)
    await signIn('rusul.m')
    // Another user gets `not_found`, not `forbidden`, so the reply does not reveal that the
    // manifest exists.
    await expect(shipping.manifest(manifest.id)).rejects.toMatchObject({ kind: 'not_found' })
  },

  async addRows(world) {
    const { id, orders } = await settlement(world, ['واصل'])
    const [other] = newOrders(world.company, 1)
    // One code for each outcome: a new order, one already on the manifest and one that matches
    // nothing. A bad code does not stop the good one from being added.
    const codes = [String(other?.id), String(orders[0]?.id), '000']
    const reply = await shipping.addRows(id, codes)
    expect(reply).toMatchObject({ added: [other?.id], duplicates: [String(orders[0]?.id)], missing: ['000'] })
    // The added order has no class yet, so the manifest stops being ready and names that order in
    // a warning.
    expect(reply.manifest).toMatchObject({ ready: false, totals: { unclassified: { count: 1 } } })
    expect(reply.manifest.issues).toMatchObject([{ severity: 'warning', order_id: other?.id }])
  },

  async removeRow(world) {
    const { id, orders } = await settlement(world, ['واصل', 'راجع'])
    // Removing a row has to drop its selection too, while the class of the other order stays.
    const { manifest } = await shipping.removeRow(id, orders[0]?.id ?? 0)
    expect(manifest).toMatchObject({ orders_count: 1, selections: { [orders[1]?.id ?? 0]: 'راجع' } })
  },

  async saveSelections(world) {
    const { id, orders, manifest } = await settlement(world, ['واصل', 'راجع'])
    // Only the delivered order brings money: 20,000 less the 5,000 delivery fee, less 1,000 for
    // the return, leaves 14,000. The returned order's price of 21,000 is not counted.
    expect(manifest).toMatchObject({ ready: true, expected_net: 20_000 - 5_000 - 1_000, return_fee_each: 1_000 })
    const [first, second] = orders.map((order) => order.id)
    // The map may still name an order that was removed meanwhile.
    const cleared = await shipping.saveSelections(id, { [first ?? 0]: '', [second ?? 0]: 'مشكلة', 7: 'واصل' })
    expect(cleared.manifest).toMatchObject({ selections: { [second ?? 0]: 'مشكلة' }, ready: false })
  },

  async approve(world) {
    const { company, signIn } = world
    const { id, orders, manifest } = await settlement(world, ['واصل', 'راجع', 'مؤجل', 'مشكلة'])
    const [delivered, returned, postponed, unclear] = orders
    if (!delivered || !returned || !postponed || !unclear) throw new Error('too few orders')
    // Paid before `box` is read. Otherwise these 2,000 would be mixed into the 14,000 that the
    // approval is expected to add.
    payOrder(company, postponed, [{ treasury_account_id: 1, amount: 2_000 }], { user_id: 1 })
    const box = company.books.balance({ treasury: 1 })
    // Counted after the four sales, so the postponed order's piece coming back shows as exactly
    // one more.
    const pieces = quantityOf(company.products.get(1), 1)
    const approval = { ...cash, received_amount: manifest.expected_net }
    // A single dinar without allocations is refused. The exact balance checked further down also
    // proves that this failed attempt booked nothing.
    await expect(shipping.approve(id, { ...approval, received_amount: 1 })).rejects.toMatchObject({ kind: 'conflict' })

    const { manifest: executed } = await shipping.approve(id, approval)
    expect(executed).toMatchObject({ executed: true, settlement_state: 'full' })
    // The first row is the delivered order. Its whole 20,000 is settled although less cash came
    // in, because the fees count towards it: 14,000 + 5,000 + 1,000.
    expect(executed.rows[0]).toMatchObject({ remaining: 20_000, allocated: 20_000, fee_due: 5_000 })
    expect(company.books.balance({ treasury: 1 })).toBe(box + 14_000)
    expect([delivered.status, owedOn(delivered)]).toEqual(['تم التوصيل', 0])
    // Only the postponed order's goods are back; the returned parcel has not arrived yet.
    expect(quantityOf(company.products.get(1), 1)).toBe(pieces + 1)
    // A postponed order goes back to its state before shipping and loses its carrier, so it can be
    // handed over again below.
    expect(postponed).toMatchObject({ status: 'تم الطلب', carrier_id: null })
    // Returned and unclear orders keep their shipping status. The first waits for its parcel to be
    // received, the second is left as it was.
    expect([returned.status, unclear.status]).toEqual(['جاري الشحن', 'جاري الشحن'])
    expect((await shipping.returns('awaiting', String(returned.id))).rows).toHaveLength(1)
    expect(differences(company)).toEqual({})
    await expect(shipping.approve(id, approval)).rejects.toMatchObject({ kind: 'conflict' })

    // The postponed order leaves again, with its goods.
    await shipping.handover(1, [postponed.id])
    expect(quantityOf(company.products.get(1), 1)).toBe(pieces)
    expect(differences(company)).toEqual({})
    await signIn('ali.h')
    // The first user got a conflict for this same executed manifest. Here the missing right is
    // reported first.
    await expect(shipping.approve(id, approval)).rejects.toMatchObject({ kind: 'forbidden' })
  },

  async missing(world) {
    const { id, orders } = await settlement(world, ['واصل', 'واصل'])
    const before = await shipping.missing(id)
    // The order stays with the carrier after leaving the settlement, so it now counts as missing:
    // one more order, worth 20,000.
    await shipping.removeRow(id, orders[0]?.id ?? 0)
    const after = await shipping.missing(id)
    expect(after).toMatchObject({ total: before.total + 1, amount: before.amount + 20_000 })
  },

  async receipts(world) {
    const { id, manifest } = await settlement(world, ['واصل'])
    await shipping.approve(id, { ...cash, received_amount: manifest.expected_net })
    const { rows } = await shipping.receipts({ party_type: 'carrier', party_id: 1 })
    // The receipt's amount is the cash, 20,000 - 5,000 = 15,000, while its allocation is the full
    // 20,000 settled on the order.
    expect(rows[0]).toMatchObject({ amount: 15_000, party_id: 1, reference: 'C-7', allocations: [{ amount: 20_000 }] })
    expect((await shipping.receipts()).rows.length).toBeGreaterThan(rows.length)
    // Without the desktop bridge this call does nothing, no page opens, and the next expectation
    // fails.
    await globalThis.kestavDesktop?.print.open({ kind: 'shipping_receipt', id })
    expect(world.pages[0]?.text).toContain(rows[0]?.number)
  },

  async settings() {
    expect((await shipping.settings(1)).settings).toMatchObject({ carrier_id: 1, price: 5_000, return_fee: 1_000 })
  },

  async saveSettings() {
    // The three named fields are taken out so that `fields` holds only what may be sent back; the
    // reply then shows who made the change.
    const { carrier_id, updated_at, updated_by, ...fields } = (await shipping.settings(2)).settings
    const { settings } = await shipping.saveSettings(2, { ...fields, price: 7_000, notes: 'عقد سنوي' })
    expect(settings).toMatchObject({ price: 7_000, notes: 'عقد سنوي', updated_by: 'زينب كاظم' })
    // The new price has to show in the carrier's profile as well, not just in the settings.
    expect((await shipping.carrier(2)).carrier.price).toBe(7_000)
    await expect(shipping.saveSettings(2, { ...fields, return_fee: -1 })).rejects.toMatchObject({ kind: 'validation' })
  },

  async returns() {
    const { rows, counts } = await shipping.returns('awaiting', '')
    expect(rows).toHaveLength(counts.awaiting)
    expect((await shipping.returns('received', '')).rows).toHaveLength(counts.received)
  },

  async returnDetails() {
    const { rows } = await shipping.returns('received', '')
    const { item, can_writeoff } = await shipping.returnDetails(rows[0]?.id ?? 0)
    expect(can_writeoff).toBe(true)
    expect(item.items?.length).toBeGreaterThan(0)
    expect(item.branches?.length).toBeGreaterThan(0)
  },

  async receiveReturn() {
    // Two different parcels are needed, as a return can be received by its id or by a scanned
    // code, and each can be received once.
    const [first, second] = (await shipping.returns('awaiting', '')).rows
    const { item } = await shipping.receiveReturn({ return_id: first?.id ?? 0 })
    expect(item).toMatchObject({ state: 'received', received_by: 'زينب كاظم' })
    // Uses the first waybill, or the order's id if there is none. The padding checks that a
    // scanned code is trimmed.
    const code = ` ${second?.waybills[0] ?? second?.order_id} `
    expect((await shipping.receiveReturn({ code })).item.id).toBe(second?.id)
    await expect(shipping.receiveReturn({ code })).rejects.toMatchObject({ kind: 'conflict' })
    await expect(shipping.receiveReturn({ code: '000' })).rejects.toMatchObject({ kind: 'not_found' })
  },

  async closeReturn(world) {
    const { company } = world
    const { id, manifest, orders } = await settlement(world, ['راجع', 'واصل'])
    const [returned] = orders
    await shipping.approve(id, { ...cash, received_amount: manifest.expected_net })
    const { item } = await shipping.receiveReturn({ code: String(returned?.id) })
    // Branch 2 is counted because the report closes the return there, although the order was sold
    // in branch 1.
    const pieces = quantityOf(company.products.get(1), 2)
    const report = { branch_id: 2, packaging_ok: false, note: 'مكسور', lines: [{ item_id: 1, damaged: 1 }] }
    // The order holds one piece, so two damaged ones are more than came back. The refusal must
    // leave the return open for the valid report that follows.
    const tooMany = { ...report, lines: [{ item_id: 1, damaged: 2 }] }
    await expect(shipping.closeReturn(item.id, tooMany)).rejects.toMatchObject({ kind: 'validation' })
    const closed = await shipping.closeReturn(item.id, report)
    expect(closed.item).toMatchObject({
      state: 'closed',
      order_status: 'راجع',
      inspection: [{ damaged: 1, sellable: 0 }],
    })
    expect(closed.item.writeoffs).toHaveLength(1)
    // Back in stock, and out again as broken.
    expect(quantityOf(company.products.get(1), 2)).toBe(pieces)
    expect(differences(company)).toEqual({})
    await expect(shipping.closeReturn(item.id, report)).rejects.toMatchObject({ kind: 'conflict' })
  },

  async overdue() {
    const late = await shipping.overdue(3)
    expect(late.counts.parcels).toBeGreaterThan(0)
    // The limit is exclusive: a parcel that has been out for exactly 3 days is not late yet.
    expect(late.parcels.every((parcel) => parcel.days_out > 3)).toBe(true)
    // Parcels over 30 days are a part of those over 3 days, so raising the limit can never raise
    // the count.
    expect((await shipping.overdue(30)).counts.parcels).toBeLessThanOrEqual(late.counts.parcels)
  },

  async agentReport({ company }) {
    const [order] = newOrders(company, 1)
    const ids = [order?.id ?? 0]
    const first = await shipping.agentReport(3, ids)
    expect(order).toMatchObject({ status: 'جاري الشحن', agent_id: 3 })
    // Reporting the same orders again must return the first report, not create a second one.
    expect(await shipping.agentReport(3, ids)).toMatchObject({ report_id: first.report_id, already_exists: true })
  },

  async handover({ company }) {
    const [order] = newOrders(company, 1)
    const { report_id } = await shipping.handover(2, [order?.id ?? 0])
    expect(order).toMatchObject({ status: 'جاري الشحن', carrier_id: 2, agent_id: null })
    const { manifest } = await shipping.manifest(report_id)
    // A handover needs no approval: it is executed as soon as it is made, and its total is that of
    // the order.
    expect(manifest).toMatchObject({ kind: 'handover', executed: true, total_amount: order && totalOf(order) })
    // An order that has ended as returned cannot be sent out again.
    const cancelled = company.orders.rows.find((order) => order.status === 'راجع' && order.branch_id === 1)
    await expect(shipping.handover(2, [cancelled?.id ?? 0])).rejects.toMatchObject({ kind: 'conflict' })
  },
}
