import { expect } from 'vitest'
import { owedOn } from '../../dev/server/company/sales'
import { businessDate } from '../../dev/server/company/time'
import { differences } from '../../dev/server/finance/figures'
import { openingReview } from '../../dev/server/finance/settings'
import { branches } from '../../src/api/kestav/branches'
import { cashShifts } from '../../src/api/kestav/cashShifts'
import { finance } from '../../src/api/kestav/finance'
import type { FinanceFields } from '../../src/api/kestav/financeCommand'
import { financialControl } from '../../src/api/kestav/financialControl'
import type { Contract, World } from './world'

const BOX = 1
const BANK = 4
const everything = {
  q: '',
  status: '',
  date_from: '',
  date_to: '',
  treasury_account_id: '',
  kind: '',
  page: 1,
  page_size: 25,
}
const period = { date_from: '', date_to: '' }

/** A form's fields, all text as the window sends them. */
const voucher = ({ company }: World, category: string, amount: number, more: FinanceFields = {}): FinanceFields => ({
  category,
  amount: String(amount),
  treasury_account_id: String(BOX),
  branch_id: '1',
  party_name: '',
  transaction_date: businessDate(company.now()),
  intent: 'post',
  notes: '',
  allocations: '',
  ...more,
})

/** What the confirmation dialog sends for a record. */
const action = ({ company }: World, { id, version }: { id: number; version: number }, more: FinanceFields = {}) => ({
  id,
  version,
  reason: 'مراجعة',
  notes: 'مراجعة',
  transaction_date: businessDate(company.now()),
  treasury_account_id: String(BANK),
  intent: 'post',
  ...more,
})

const loanForm = ({ company }: World): FinanceFields => ({
  direction: 'borrowed',
  principal: '900',
  interest: '90',
  fees: '0',
  upfront_fee: '0',
  instalments: '3',
  first_due: '2030-01-31',
  starts_on: businessDate(company.now()),
  treasury_account_id: String(BANK),
  branch_id: '1',
  party_name: 'مصرف المدينة',
  notes: '',
})

/** An invoice that is not fully paid, and whose it is. */
function debtor({ company }: World) {
  const order = company.orders.rows.find((order) => owedOn(order) > 2_000 && order.branch_id === 1)
  if (!order) throw new Error('nobody owes anything')
  return order
}

export const financeContract: Contract<typeof finance> = {
  async exportVouchers() {
    const { content, filename } = await finance.exportVouchers(everything)
    expect(filename).toMatch(/\.csv$/)
    expect(content).toContain('FV-00001')
  },
  async printReport({ pages }) {
    const reports = ['trial-balance', 'profit-loss', 'balance-sheet', 'cash-flow', 'instalments'] as const
    for (const report of reports) await finance.printReport(report, '', '2030-01-01')
    expect(pages.map((page) => page.text.includes('<td>'))).toEqual(reports.map(() => true))
  },
  async cashFlow({ company }) {
    const { net, activities } = await finance.cashFlow(period)
    expect(net).toBe([1, 2, 3, 4, 5].reduce((sum, treasury) => sum + company.books.balance({ treasury }), 0))
    expect(activities.financing?.in).toBeGreaterThan(0)
  },
  async operationalReport({ company }) {
    const debts = await finance.operationalReport('customer-aging', period)
    expect(debts.total).toBe(company.books.balance('receivables'))
    for (const report of ['supplier-aging', 'instalments', 'employee-advances', 'reconciliation-differences'] as const)
      expect(await finance.operationalReport(report, period)).toMatchObject({ as_of: expect.any(String) })
  },
  async upload() {
    const file = new File([new Uint8Array([37, 80, 68, 70])], 'إثبات.pdf', { type: 'application/pdf' })
    const { id, filename } = await finance.upload('voucher', 1, file)
    expect((await finance.voucher(1)).attachments).toEqual([{ id, filename }])
    await expect(finance.upload('loan', 1, new File([], 'a.gif', { type: 'image/gif' }))).rejects.toThrow('8 ميغابايت')
  },
  async attachment() {
    const file = new File([new Uint8Array([1, 2, 3])], 'a.png', { type: 'image/png' })
    const { id } = await finance.upload('loan', 1, file)
    expect(await finance.attachment(id)).toMatchObject({ mime: 'image/png', content: 'AQID' })
  },
  async meta({ signIn }) {
    expect(await finance.meta()).toMatchObject({
      cash_shifts_available: true,
      capabilities: { 'finance.approve': true },
    })
    await signIn('rusul.m')
    const { capabilities, accounts } = await finance.meta()
    expect(capabilities['finance.approve']).toBe(false)
    expect(accounts.map((account) => account.branch_id)).toEqual([2, null, null])
  },
  async vouchers() {
    const { items, stats } = await finance.vouchers(everything)
    expect(items.length).toBeGreaterThan(5)
    expect(stats.pending).toBe(2)
    const receipts = await finance.vouchers({ ...everything, kind: 'receipt', status: 'posted' })
    expect(receipts.items.every((voucher) => voucher.kind === 'receipt')).toBe(true)
  },
  async loans() {
    const { items, stats } = await finance.loans(everything)
    expect(items.map((loan) => loan.status)).toEqual(['draft', 'active', 'active'])
    expect(stats.remaining).toBeGreaterThan(0)
  },
  voucher: async () => expect((await finance.voucher(1)).journal).toHaveLength(1),
  loan: async () => expect(await finance.loan(1)).toMatchObject({ payments: { length: 2 }, schedule: { length: 12 } }),
  async parties({ company }) {
    const { name, phone } = company.customers.get(4)
    expect((await finance.parties('customer', phone)).items).toContainEqual({ id: 4, name })
    expect((await finance.parties('employee')).items.length).toBeGreaterThan(5)
  },
  async party(world) {
    const order = debtor(world)
    const account = await finance.party('customer', order.customer_id)
    expect(account.invoices).toContainEqual(expect.objectContaining({ id: order.id, remaining: owedOn(order) }))
    expect(await finance.party('supplier', 1)).toMatchObject({ credit: 0 })
  },
  async voucherCommand(world) {
    const { company, signIn } = world
    const order = debtor(world)
    const [owed, cash] = [owedOn(order), company.books.balance({ treasury: BOX })]
    const party = { party_id: String(order.customer_id) }
    const collection = voucher(world, 'customer_payment', 1_500, {
      ...party,
      allocations: [{ invoice_id: order.id, amount: 1_500 }],
    })

    // Collected, taken back, collected again; each leaves order, box and journal in agreement.
    const posted = await finance.voucherCommand('voucher.create', collection)
    expect(posted).toMatchObject({ status: 'posted', allocations: [{ before: owed, after: owed - 1_500 }] })
    expect([owedOn(order), company.books.balance({ treasury: BOX })]).toEqual([owed - 1_500, cash + 1_500])
    const reversed = await finance.voucherCommand('voucher.reverse', action(world, posted))
    expect(reversed).toMatchObject({ status: 'reversed', reversal_id: expect.any(Number) })
    expect([owedOn(order), company.books.balance({ treasury: BOX })]).toEqual([owed, cash])
    await expect(finance.voucherCommand('voucher.reverse', action(world, posted))).rejects.toMatchObject({
      kind: 'conflict',
    })

    // An advance is kept for the customer until it is applied without cash.
    await finance.voucherCommand('voucher.create', voucher(world, 'customer_advance', 700, party))
    const credit = { ...party, party_type: 'customer', apply_credit: '1' }
    await finance.voucherCommand('credit.apply', voucher(world, 'customer_payment', 700, credit))
    expect((await finance.party('customer', order.customer_id)).credit).toBe(0)
    expect(differences(company)).toEqual({})

    // Who may not approve asks for approval.
    await signIn('rusul.m')
    const wish = voucher(world, 'expense', 5_000, { branch_id: '2', treasury_account_id: '2' })
    await expect(finance.voucherCommand('voucher.create', wish)).rejects.toMatchObject({ kind: 'forbidden' })
    const draft = await finance.voucherCommand('voucher.create', { ...wish, intent: 'draft' })
    const edited = await finance.voucherCommand('voucher.edit', {
      ...wish,
      id: draft.id,
      version: draft.version,
      amount: '6000',
    })
    const pending = await finance.voucherCommand('voucher.submit', action(world, edited))
    expect(pending).toMatchObject({ status: 'pending', amount: 6_000 })
    await signIn('maryam.j')
    expect((await finance.voucherCommand('voucher.approve', action(world, pending))).status).toBe('posted')
    expect(differences(company)).toEqual({})
  },
  async loanCommand(world) {
    const { company } = world
    const draft = await finance.loanCommand('loan.create', loanForm(world))
    expect(draft.schedule?.map((row) => [row.due_date, row.total])).toEqual([
      ['2030-01-31', 330],
      ['2030-02-28', 330],
      ['2030-03-31', 330],
    ])
    const before = company.books.balance({ treasury: BANK })
    const funded = await finance.loanCommand('loan.fund', action(world, draft))
    const paid = await finance.loanCommand('loan.pay', action(world, funded, { amount: '430' }))
    expect(paid).toMatchObject({ remaining_total: 560, remaining_interest: 30 })
    expect(company.books.balance({ treasury: BANK })).toBe(before + 900 - 430)
    const accrued = await finance.loanCommand('loan.accrue', action(world, paid, { amount: '30' }))
    const terms = { first_due: '2031-01-01', instalments: '2' }
    const later = await finance.loanCommand('loan.reschedule', action(world, accrued, terms))
    expect(later).toMatchObject({ remaining_total: 560, instalments: 4, schedule_history: [{ rows: { length: 3 } }] })
    const closed = await finance.loanCommand('loan.pay', action(world, later, { amount: '560' }))
    expect(closed).toMatchObject({ status: 'closed', next_due: null, progress: 100 })
    expect((await financialControl.current()).coverage_issues).toEqual([])
  },
  async command(world) {
    const { company } = world
    const [year = 0, month = 0] = businessDate(company.now()).split('-').map(Number)
    await finance.command('period.close', { year: year - 1, month, reason: 'إقفال' })
    const old = { transaction_date: `${year - 1}-${String(month).padStart(2, '0')}-01` }
    const late = voucher(world, 'owner_capital', 1_000, old)
    await expect(finance.voucherCommand('voucher.create', late)).rejects.toMatchObject({ kind: 'conflict' })
    await finance.command('period.reopen', { year: year - 1, month, reason: 'سند متأخر' })
    await finance.voucherCommand('voucher.create', late)

    await finance.command('account.create', { name: 'مصرف الفرات', account_type: 'bank', branch_id: 1 })
    expect((await finance.meta()).accounts.at(-1)).toMatchObject({ name: 'مصرف الفرات', balance: 0 })
    await finance.command('settings.save', { policy: { approval_limit: 7 }, mappings: [] })
    expect((await finance.settings()).policy.approval_limit).toBe(7)
    await expect(
      finance.command('settings.save', { policy: {}, mappings: [{ key: 'sales', account_id: 1 }] }),
    ).rejects.toMatchObject({ kind: 'conflict' })
  },
  async trial() {
    const all = await finance.trial(period)
    expect(all).toMatchObject({ balanced: true, opening_migration_complete: true })
    expect(all.assets).toBe(all.liabilities + all.equity + all.profit)
  },
  async journal({ company }) {
    await branches.switchScope({ view_all: true })
    const page = await finance.journal({ ...everything, treasury_account_id: String(BANK) })
    expect(page.rows[0]?.id).toBeGreaterThan(page.rows.at(-1)?.id ?? 0)
    expect(page.total).toBe(company.books.movements(BANK).length)
  },
  async ledger({ company }) {
    const { balance, movements } = await finance.ledger(BANK)
    expect(balance).toBe(company.books.balance({ treasury: BANK }))
    expect(movements[0]?.balance_after).toBe(balance)
  },
  async settings({ signIn }) {
    expect((await finance.settings()).mappings.length).toBeGreaterThan(10)
    await signIn('maryam.j')
    await expect(finance.settings()).rejects.toMatchObject({ kind: 'forbidden' })
  },
  async migration({ company }) {
    openingReview(company).isComplete = false
    company.books.post({ debit: 'inventory', credit: 'sales', amount: 500, description: 'خطأ', branch_id: null })
    const { hash, rows } = await finance.migration()
    expect(rows.filter((row) => row.difference).map((row) => row.difference)).toEqual([-500])
    await finance.command('migration.apply', { preview_hash: hash, reason: 'مراجعة' })
    expect((await finance.migration()).complete).toBe(true)
    expect(differences(company)).toEqual({})
  },
  async reconciliations({ company }) {
    const movement = company.books.movements(BANK).at(-1)
    if (!movement) throw new Error('the bank account has no movements')
    const { entry, amount } = movement
    const line = { date: entry.date, amount: String(amount), reference: 'حوالة, 7' }
    await finance.command('reconciliation.create', {
      treasury_account_id: String(BANK),
      starts_on: entry.date,
      ends_on: entry.date,
      opening_balance: '0',
      closing_balance: String(amount),
      lines: [line],
    })
    const [statement] = (await finance.reconciliations()).items
    expect(statement).toMatchObject({ difference: 0, status: 'pending' })
    const match = {
      id: statement?.id,
      line_id: statement?.lines[0]?.id,
      ledger_key: entry.number,
      reason: 'نفس المبلغ',
    }
    await finance.command('reconciliation.match', match)
    expect((await finance.reconciliations()).items[0]?.status).toBe('matched')
  },
  async notices() {
    const { items } = await finance.notices()
    expect(items.filter((notice) => notice.type === 'pending')).toHaveLength(2)
  },
  async print({ pages }) {
    await finance.print('finance_voucher', 1)
    await finance.print('finance_loan', 1)
    expect(pages.map((page) => page.text.includes('مصرف التنمية'))).toEqual([false, true])
  },
}

const openShift = (actual: number) => {
  const fields = { treasury_account_id: BOX, branch_id: 3, opening_actual: actual, name: 'الصباح', reason: '' }
  return cashShifts.command('cash_shift.open', fields, crypto.randomUUID())
}

export const cashShiftsContract: Contract<typeof cashShifts> = {
  async list() {
    await openShift(0)
    expect(await cashShifts.list(1, 'open', 25)).toMatchObject({ total: 1, items: [{ branch_id: 1 }] })
    expect((await cashShifts.list(1, 'closed', 25)).items).toEqual([])
  },
  async details() {
    const { id } = await openShift(0)
    expect(await cashShifts.details(id)).toMatchObject({ status: 'open', actual: null, preview: { net_movement: 0 } })
  },
  async command(world) {
    const { company } = world
    const shift = await openShift(company.books.balance({ treasury: BOX }) - 250)
    expect(shift.opening_variance).toBe(-250)
    await expect(openShift(0)).rejects.toMatchObject({ kind: 'conflict' })
    await finance.voucherCommand('voucher.create', voucher(world, 'other_income', 1_000))

    const close = ({ id, version, preview }: typeof shift, actual: number) =>
      cashShifts.command(
        'cash_shift.close',
        { id, version, preview_token: preview?.token, actual, reason: '' },
        crypto.randomUUID(),
      )
    // The box has moved since the shift was read.
    await expect(close(shift, 0)).rejects.toMatchObject({ kind: 'conflict' })
    const current = await cashShifts.details(shift.id)
    const closed = await close(current, (current.preview?.expected ?? 0) - 50)
    expect(closed).toMatchObject({ status: 'closed', variance: -50, ledger_changed_since_close: false })
  },
}

async function measure(name: string, missing = 0) {
  const { rows } = await financialControl.current()
  const treasury_counts = rows
    .filter((row) => row.treasury_account_id)
    .map((row, index) => ({
      id: row.treasury_account_id ?? 0,
      actual: row.target - (index ? 0 : missing),
      evidence: 'عد',
    }))
  return financialControl.measure({ name, reason: 'نهاية اليوم', treasury_counts }, crypto.randomUUID())
}

export const financialControlContract: Contract<typeof financialControl> = {
  async printSnapshot({ pages }) {
    const { id } = await measure('أولى')
    await financialControl.printSnapshot(id)
    expect(pages[0]?.text).toContain('صندوق الكرادة')
  },
  async printComparison({ pages }) {
    const [start, end] = [await measure('أولى'), await measure('ثانية')]
    await financialControl.printComparison(start.id, end.id)
    expect(pages[0]?.text).toContain('ثانية')
  },
  async current() {
    const { ledger, registered, coverage_issues } = await financialControl.current()
    expect(coverage_issues).toEqual([])
    expect(ledger).toMatchObject({ balanced: true, net_assets: registered.net_assets })
  },
  async list() {
    await measure('أولى')
    expect((await financialControl.list(1, 25)).items).toMatchObject([{ name: 'أولى', coverage_issues_count: 0 }])
  },
  async details() {
    const { id, net_assets } = await measure('أولى', 300)
    const { data } = await financialControl.details(id)
    expect(data.treasury_counts[0]?.difference).toBe(-300)
    expect(data.registered.net_assets - net_assets).toBe(300)
  },
  async compare(world) {
    const start = await measure('أولى')
    await finance.voucherCommand('voucher.create', voucher(world, 'owner_capital', 9_000))
    await finance.voucherCommand('voucher.create', voucher(world, 'other_income', 400))
    const end = await measure('ثانية')
    expect(await financialControl.compare(start.id, end.id)).toMatchObject({
      net_assets_change: 9_400,
      capital: 9_000,
      accounting_profit: 400,
      matched: true,
    })
  },
  async measure() {
    expect((await measure('أولى')).created_by).toBe('زينب كاظم')
    const empty = { name: 'ثانية', reason: 'بلا عد', treasury_counts: [] }
    await expect(financialControl.measure(empty, crypto.randomUUID())).rejects.toMatchObject({ kind: 'validation' })
  },
}
