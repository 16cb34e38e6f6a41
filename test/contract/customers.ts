import { expect } from 'vitest'
import { owedOn, payOrder, sell } from '../../dev/server/company/sales'
import { differences } from '../../dev/server/finance/figures'
import { type CustomerFields, customers } from '../../src/api/kestav/customers'
import type { Contract, World } from './world'

const fields: CustomerFields = {
  name: 'سيف الدين رعد',
  phone: '07503430498',
  phone2: '',
  city: 'النجف',
  address: '',
  notes: '',
}
const partition = { count: 3, first_due_date: '2030-01-31', interval: 'monthly' as const, reason: 'اتفاق مع العميل' }
const key = () => crypto.randomUUID()

/** An invoice of customer 1 on which 1,000 of 10,000 are paid. */
function invoice({ company }: World) {
  const [option] = company.products.get(1).options
  const items = [{ product_id: 1, option: option?.name, quantity: 1, price: 10_000 }]
  const order = sell(company, { customer_id: 1, branch_id: 1, user_id: 1, items })
  payOrder(company, order, [{ treasury_account_id: 1, amount: 1_000 }], { user_id: 1 })
  return order
}

async function scheduledInvoice(world: World) {
  const order = invoice(world)
  const { revision } = await customers.planDraft(1, order.id)
  return customers.buildPlan(1, order.id, true, { ...partition, revision }, key())
}

export const customersContract: Contract<typeof customers> = {
  async list({ company }) {
    const all = await customers.list({ q: '', tab: 'all', page: 1, page_size: 10 })
    expect(all).toMatchObject({ total: company.customers.rows.length, items: { length: 10 } })
    const late = await customers.list({ q: '', tab: 'overdue', page: 1, page_size: 100 })
    expect(late.items.length).toBeGreaterThan(0)
    expect(late.items.every((customer) => customer.overdue > 0 && customer.overdue <= customer.debt)).toBe(true)
    expect(late.items.reduce((sum, customer) => sum + customer.overdue, 0)).toBe(late.stats.overdue)
  },
  detail: async () => expect((await customers.detail(3)).id).toBe(3),
  async invoices(world) {
    const order = invoice(world)
    expect((await customers.invoices(1, 1)).items[0]).toMatchObject({ id: order.id, paid: 1_000, total: 10_000 })
  },
  async installments(world) {
    const plan = await scheduledInvoice(world)
    const { items } = await customers.installments(1, 1)
    expect(items.filter((row) => row.plan_id === plan.id).map((row) => row.status)).toEqual([
      'paid',
      'pending',
      'pending',
      'pending',
    ])
  },
  async receivables(world) {
    const order = invoice(world)
    const { items } = await customers.receivables(1, 1)
    expect(items).toContainEqual(expect.objectContaining({ kind: 'invoice', id: order.id, remaining: 9_000 }))
  },
  async transactions(world) {
    invoice(world)
    const { items, summary } = await customers.transactions(1, 1, 25)
    expect(items[0]).toMatchObject({ kind: 'invoice_payment', cash: 1_000, debt_change: -1_000 })
    expect(summary.debt).toBe((await customers.detail(1)).debt)
  },
  async exportTransactions(world) {
    invoice(world)
    expect((await customers.exportTransactions(1)).content).toContain('تسديد فاتورة')
  },
  async printTransactions({ pages }) {
    await customers.printTransactions(1)
    expect(pages[0]?.text).toContain('حركات التحصيل')
  },
  async accountHistory({ company }) {
    for (const customer of company.customers.rows.slice(0, 12)) {
      const { coverage, summary } = await customers.accountHistory(customer.id, 1, 25, {})
      expect(coverage.complete).toBe(true)
      expect(summary.closing_net).toBe(summary.net_due)
    }
  },
  async exportAccountHistory() {
    const { content } = await customers.exportAccountHistory(1, { date_from: '2001-01-01', date_to: '2001-01-02' })
    expect(content.split('\r\n')).toHaveLength(1)
  },
  async printAccountHistory({ pages }) {
    await customers.printAccountHistory(1, { date_from: '2026-01-01' })
    expect(pages[0]?.path).toContain('date_from=2026-01-01')
  },
  async printStatement({ pages }) {
    await customers.printStatement(1)
    expect(pages[0]?.text).toContain('كشف المستحقات')
  },
  async schedule(world) {
    const plan = await scheduledInvoice(world)
    expect(await customers.schedule(1, plan.id)).toEqual(plan)
  },
  debtDraft: async () => expect(await customers.debtDraft(1)).toMatchObject({ customer_id: 1, eligible: true }),
  async planDraft(world) {
    const order = invoice(world)
    expect(await customers.planDraft(1, order.id)).toMatchObject({ total: 10_000, paid: 1_000, blocked_reason: '' })
    payOrder(world.company, order, [{ treasury_account_id: 1, amount: owedOn(order) }], { user_id: 1 })
    expect((await customers.planDraft(1, order.id)).eligible).toBe(false)
  },
  async save({ server }) {
    const command = key()
    server.next('POST /api/v1/desktop/customers/commands', { after: 'drop' })
    await expect(customers.save(fields, command, null)).rejects.toMatchObject({ kind: 'network' })
    const made = await customers.save(fields, command, null)
    expect((await customers.list({ q: fields.phone, tab: 'all', page: 1, page_size: 10 })).items).toEqual([made])

    const changed = await customers.save({ ...fields, city: 'بابل' }, key(), made)
    expect(changed).toMatchObject({ id: made.id, city: 'بابل' })
    await expect(customers.save(fields, key(), made)).rejects.toMatchObject({ kind: 'conflict' })
    await expect(customers.save({ ...fields, phone: '12' }, key(), null)).rejects.toMatchObject({ kind: 'validation' })
  },
  async createDebt({ company, signIn }) {
    const { revision } = await customers.debtDraft(1)
    const before = (await customers.detail(1)).debt
    const debt = { ...partition, revision, amount: 100, source_type: 'opening' as const, source_reference: 'دفتر 7' }
    const plan = await customers.createDebt(1, debt, key())
    expect(plan.installments.map(({ date, total }) => [date, total])).toEqual([
      ['2030-01-31', 33],
      ['2030-02-28', 33],
      ['2030-03-31', 34],
    ])
    expect((await customers.detail(1)).debt).toBe(before + 100)
    expect(differences(company)).toEqual({})
    await expect(customers.createDebt(1, debt, key())).rejects.toMatchObject({ kind: 'conflict' })
    await signIn('ali.h')
    await expect(customers.createDebt(1, debt, key())).rejects.toMatchObject({ kind: 'forbidden' })
  },
  async buildPlan(world) {
    const plan = await scheduledInvoice(world)
    expect(plan).toMatchObject({ total: 10_000, paid: 1_000, installments: { length: 4 } })
    const weekly = { ...partition, count: 2, interval: 'weekly' as const, revision: plan.revision }
    const again = await customers.buildPlan(1, plan.id, false, weekly, key())
    expect(again.installments.map(({ total }) => total)).toEqual([1_000, 4_500, 4_500])
    expect(again.history[0]?.before).toHaveLength(4)
  },
  async reschedule(world) {
    const { id, revision, installments } = await scheduledInvoice(world)
    const moved = installments.map(({ id, date, total }, index) => {
      return { id, date, total: total + (index === 1 ? 500 : index === 2 ? -500 : 0) }
    })
    const request = { revision, reason: 'تأجيل', installments: moved }
    const plan = await customers.reschedule(1, id, request, key())
    expect(plan.installments.map(({ total }) => total)).toEqual([1_000, 3_500, 2_500, 3_000])
    const short = { ...request, revision: plan.revision, installments: moved.slice(1) }
    await expect(customers.reschedule(1, id, short, key())).rejects.toMatchObject({ kind: 'validation' })
  },
  async savedCommands({ server }) {
    server.next('/api/v1/desktop/customers', { before: 503 })
    await expect(customers.save(fields, key(), null)).rejects.toMatchObject({ kind: 'server' })
    expect((await customers.savedCommands()).items).toHaveLength(1)
  },
  async recoverCommand({ server, company }) {
    const command = key()
    server.next('/api/v1/desktop/customers', { after: 'drop' })
    await expect(customers.save(fields, command, null)).rejects.toMatchObject({ kind: 'network' })
    expect(await customers.recoverCommand(command)).toBe(company.customers.rows.at(-1)?.id)
    expect((await customers.savedCommands()).items).toEqual([])
  },
}
