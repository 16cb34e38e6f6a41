/*
 * Exercises the stock audit client against the dev server, from opening a session to posting its
 * result. Small helpers create an audit, pick a line with stock and count it, and most entries
 * build on them. Sessions and lines have separate versions, so a command has to quote the right
 * one, freshly read. Stock itself changes when an audit is posted, not while it is counted or
 * approved.
 */
import { expect } from 'vitest'
import { quantityOf } from '../../dev/server/company/products'
import type { AuditLine } from '../../shared/inventoryAudit'
import { type AuditCommand, inventoryAudit } from '../../src/api/kestav/inventoryAudit'
import { products } from '../../src/api/kestav/products'
import type { Contract } from './world'

const key = () => crypto.randomUUID()
/**
 * Each call brings a new key and so a new audit. To repeat a creation, the same object has to be
 * passed twice.
 */
const newAudit = () => ({
  idempotency_key: key(),
  ledger_kind: 'branch' as const,
  location_keys: ['branch:1'],
  title: '',
})
/**
 * The key is added here, which makes each send a separate command even when its fields are the
 * same.
 */
const send = (id: number, { action, ...fields }: Omit<AuditCommand, 'idempotency_key'>) =>
  inventoryAudit.command(id, { action: action as AuditCommand['action'], idempotency_key: key(), ...fields })

async function firstLine(id: number): Promise<AuditLine> {
  const { items } = await inventoryAudit.lines(id, { status: 'uncounted' })
  // More than three pieces leaves room to count one short without reaching zero. A quantity that
  // is null counts as none.
  const line = items.find(({ current_quantity }) => (current_quantity ?? 0) > 3)
  if (!line) throw new Error('no line with stock')
  return line
}

async function count(id: number, line: AuditLine, quantity: number) {
  // Beginning a count returns a ticket and a new version of the line. The save must carry both, so
  // the version of the line passed in is no longer enough.
  const { ticket, version } = await send(id, { action: 'begin_count', line_id: line.id, version: line.version })
  return send(id, { action: 'save_count', line_id: line.id, version, ticket, quantity, notes: '' })
}

/** An audit of the first branch with one counted line, one piece short. */
async function shortage() {
  const { session_id } = await inventoryAudit.create(newAudit())
  const line = await firstLine(session_id)
  await count(session_id, line, (line.current_quantity ?? 0) - 1)
  // The line is read again because counting has changed its version, which a later review has to
  // quote.
  return { id: session_id, line: (await inventoryAudit.detail(session_id, line.id)).line }
}

export const inventoryAuditContract: Contract<typeof inventoryAudit> = {
  async openWebsite({ pages }) {
    await inventoryAudit.openWebsite(1)
    expect(pages[0]?.path).toBe('/inventory/smart-audit?session=1')
    // A session id must be a whole number, so this one is refused as invalid.
    await expect(inventoryAudit.openWebsite(2.5)).rejects.toMatchObject({ kind: 'validation' })
  },
  async openSource({ pages }) {
    await inventoryAudit.openSource('warehouse_transfer', 7)
    // The path leads to the transfers as a whole and doesn't contain the id 7.
    expect(pages[0]?.path).toBe('/wholesale/transfers')
  },
  // The host answers these three itself.
  localStatus: () => {},
  retryLocal: () => {},
  discardLocal: () => {},

  async prepareOffline() {
    const { session_id } = await inventoryAudit.create(newAudit())
    const line = await firstLine(session_id)
    // Preparing hands out the ticket and version in advance, which takes the place of beginning a
    // count while connected.
    const { records, snapshot_permissions } = await inventoryAudit.prepareOffline(session_id, [line.id])
    expect(snapshot_permissions).toEqual(['inventory.audit.system', 'inventory.audit.cost'])
    // One line was asked for, so one record comes back. The cast tells the compiler that the first
    // one exists.
    const [{ ticket, version }] = records as [(typeof records)[0]]
    const counted = { line_id: line.id, version, ticket, quantity: 1, notes: '', counted_at: new Date().toISOString() }
    // Goods that moved since then make the count worthless.
    const { product } = line
    await products.adjustStock(product.id, 1, 'وصل', product.variant_name)
    await expect(send(session_id, { action: 'save_offline_count', ...counted })).rejects.toMatchObject({
      kind: 'conflict',
    })
    // Taking the piece away again restores the quantity the ticket was issued for, and the same
    // count is then accepted. The refused attempt has not used up the ticket.
    await products.adjustStock(product.id, -1, 'خطأ', product.variant_name)
    await send(session_id, { action: 'save_offline_count', ...counted })
    expect((await inventoryAudit.detail(session_id, line.id)).line.counted_quantity).toBe(1)
  },

  async export({ pages }) {
    expect(await inventoryAudit.export(1, 'pdf')).toMatchObject({ saved: true })
    expect(pages[0]?.path).toBe('/api/v1/desktop/inventory-audits/1/print')
  },
  async meta() {
    const { locations, permissions } = await inventoryAudit.meta()
    // Only the user's own branch is offered as a place to audit.
    expect(locations.branch.map((location) => location.key)).toEqual(['branch:1'])
    expect(permissions).toContain('edit_current_stock')
  },
  async sessions() {
    const { session_id } = await inventoryAudit.create(newAudit())
    expect((await inventoryAudit.sessions()).items[0]?.id).toBe(session_id)
    // The audit just created is still open, so the filter for posted ones finds nothing.
    expect((await inventoryAudit.sessions(1, 'posted')).total).toBe(0)
  },
  async get({ signIn }) {
    expect((await inventoryAudit.get(1)).stats.shortage).toBeGreaterThan(0)
    await signIn('hussein.m')
    expect((await inventoryAudit.get(1)).stats.shortage).toBeGreaterThan(0)
    await signIn('ali.h')
    await expect(inventoryAudit.get(1)).rejects.toMatchObject({ kind: 'forbidden' })
  },
  async valuation() {
    expect((await inventoryAudit.valuation(1)).method).toBe('fifo_on_hand_basis_v1')
  },
  async create() {
    const audit = newAudit()
    const { session_id } = await inventoryAudit.create(audit)
    // The same key returns the session that already exists, so a repeated request doesn't open a
    // second audit.
    expect(await inventoryAudit.create(audit)).toMatchObject({ session_id })
    const elsewhere = { ...newAudit(), location_keys: ['branch:2'] }
    await expect(inventoryAudit.create(elsewhere)).rejects.toMatchObject({ kind: 'validation' })
  },
  async lines() {
    const { stats } = await inventoryAudit.get(1)
    // The filters and the statistics must agree on what counts as short and what as counted.
    expect((await inventoryAudit.lines(1, { status: 'shortage' })).total).toBe(stats.shortage)
    expect((await inventoryAudit.lines(1, { counted: true })).total).toBe(stats.counted)
    const [line] = (await inventoryAudit.lines(1)).items
    const scanned = await inventoryAudit.lines(1, { q: line?.product.barcode, exact: true })
    expect(scanned.items[0]?.product.id).toBe(line?.product.id)
  },

  async command({ company }) {
    const { id, line } = await shortage()
    const product = company.products.get(line.product.id)
    const before = quantityOf(product, 1)
    // Read anew before each step, because a step changes the version of the session and the next
    // one must quote the current value.
    const audit = async () => ({ version: (await inventoryAudit.get(id)).version })
    // One line is counted and the others are not, so submitting needs the explicit acknowledgement
    // that is given further down.
    await expect(send(id, { action: 'submit', ...(await audit()) })).rejects.toMatchObject({ kind: 'validation' })
    await send(id, { action: 'pause', ...(await audit()) })
    // A paused audit accepts no counts until it is resumed.
    await expect(count(id, line, 5)).rejects.toMatchObject({ kind: 'conflict' })
    await send(id, { action: 'resume', ...(await audit()) })
    await send(id, { action: 'submit', acknowledge_partial: true, ...(await audit()) })
    // The missing piece has no explanation yet. Approval waits until the line has been reviewed
    // with a resolution and a reason.
    await expect(send(id, { action: 'approve', ...(await audit()) })).rejects.toMatchObject({ kind: 'conflict' })
    const review = { action: 'review_line', line_id: line.id, version: line.version, resolution: 'loss' } as const
    await send(id, { ...review, reason: 'كسر' })
    await send(id, { action: 'approve', ...(await audit()) })
    // Approval leaves the stock as it was. Posting is the step that takes off the missing piece.
    expect(quantityOf(product, 1)).toBe(before)
    // The fingerprint identifies the valuation that is being accepted, so it is fetched right
    // before posting and sent along with the reason.
    const { fingerprint } = await inventoryAudit.valuation(id)
    const reconciled = { reconcile_valuation: true, valuation_fingerprint: fingerprint, valuation_reason: 'مطابقة' }
    await send(id, { action: 'post', ...(await audit()), ...reconciled })
    expect(quantityOf(product, 1)).toBe(before - 1)
    expect(await inventoryAudit.get(id)).toMatchObject({ status: 'posted' })
  },

  async detail() {
    const { id, line } = await shortage()
    await send(id, { action: 'investigate', line_id: line.id })
    // Counting one piece short gives a difference of -1. The investigation reports the same figure
    // and moves no stock by itself.
    expect(await inventoryAudit.detail(id, line.id)).toMatchObject({
      line: { status: 'shortage', difference: -1 },
      investigation: { difference: -1, auto_transfer: false },
      investigation_stale: false,
    })
  },
  async history() {
    const { id, line } = await shortage()
    // Beginning the count leaves no entry, so the history holds just the saved one.
    expect((await inventoryAudit.history(id, line.id)).items).toMatchObject([{ action: 'save_count' }])
  },
  async movements() {
    const [line] = (await inventoryAudit.lines(1)).items
    const first = await inventoryAudit.movements(1, line?.id ?? 0)
    expect(first.items.length).toBeGreaterThan(0)
    // The last id serves as the cursor. Movements run from new to old, so what follows must have
    // smaller ids.
    const last = first.items.at(-1)?.id
    expect((await inventoryAudit.movements(1, line?.id ?? 0, last)).items.every((row) => row.id < (last ?? 0))).toBe(
      true,
    )
  },
}
