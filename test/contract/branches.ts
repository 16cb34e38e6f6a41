/*
 * Checks the page's branches client against the test server: the branches themselves, stock across
 * them, shared expenses, distributions, and who works where. Results are compared with further
 * client calls or directly with the company's rows and books. Several members create the same new
 * branch, and a second one with the same fields is refused, so each needs a company untouched by
 * the others.
 */
import { expect } from 'vitest'
import { quantityOf } from '../../dev/server/company/products'
import { differences } from '../../dev/server/finance/figures'
import { auth } from '../../src/api/kestav/auth'
import { type BranchFields, branches } from '../../src/api/kestav/branches'
import type { Contract, World } from './world'

/**
 * The code is in small letters on purpose of the create check, which expects it back as NSR.
 */
const newBranch: BranchFields = {
  code: 'nsr',
  name: 'فرع الناصرية',
  branch_type: 'sales',
  governorate: 'ذي قار',
  city: 'الناصرية',
  address: '',
  phone: '',
  email: '',
  manager_name: '',
  opened_on: '',
}

/**
 * Finds the last posted expense of branch 1 and adds a period of just its own day, which keeps
 * other days out of the reports. It throws if there is none, so a change in the sample data shows
 * up plainly.
 */
const posted = ({ company }: World) => {
  const expense = company.expenses.rows.findLast((expense) => expense.status === 'posted' && expense.branch_id === 1)
  if (!expense) throw new Error('no expense')
  return { ...expense, period: [expense.expense_date, expense.expense_date] as const }
}

/** One item of each kind, all of which can run. */
const distributionItems = ({ company }: World) => [
  {
    type: 'stock' as const,
    product_id: 1,
    variant_color: company.products.get(1).options[0]?.name || null,
    quantity: 1,
    from_branch_id: 1,
    to_branch_id: 4,
  },
  { type: 'cash' as const, from_account_id: 1, to_account_id: 3, amount: 100_000 },
  { type: 'staff' as const, employee_id: 2, branch_id: 3, mode: 'extra' as const },
]

/**
 * Members that need another user's view sign in part-way; the calls after that run with the new
 * user's rights.
 */
export const branchesContract: Contract<typeof branches> = {
  async meta({ signIn }) {
    expect(await branches.meta()).toMatchObject({ can_manage: true, current_branch_id: 1, scope: { can_switch: true } })
    await signIn('ali.h')
    expect(await branches.meta()).toMatchObject({ can_manage: false, scope: { can_switch: false } })
  },
  async list() {
    const open = await branches.list(false)
    const all = await branches.list(true)
    // The sample company holds exactly one archived branch, which only the full list shows.
    expect(all.rows.length - open.rows.length).toBe(1)
    expect(open.rows[0]?.stats?.cash).toBeGreaterThan(0)
  },
  detail: async () => expect((await branches.detail(2)).blockers).not.toEqual([]),
  async create() {
    const { branch } = await branches.create(newBranch)
    expect(branch).toMatchObject({ code: 'NSR', is_active: true, stats: { cash: 0 } })
    expect((await branches.list(false)).rows).toContainEqual(branch)
    await expect(branches.create(newBranch)).rejects.toMatchObject({ kind: 'conflict' })
  },
  async update() {
    await branches.update(2, { ...newBranch, is_default: true })
    expect((await branches.meta()).primary_branch_id).toBe(2)
  },
  async archive() {
    // Branch 2 has blockers, as the detail check shows, so archiving is refused. The new branch
    // below has nothing attached and can go and come back.
    await expect(branches.archive(2, { restore: false })).rejects.toMatchObject({ kind: 'conflict' })
    const { branch } = await branches.create(newBranch)
    expect((await branches.archive(branch.id, { restore: false })).branch.is_active).toBe(false)
    expect((await branches.archive(branch.id, { restore: true })).branch.is_active).toBe(true)
  },
  async setFeature() {
    expect((await branches.setFeature(false)).multi_branch.enabled).toBe(false)
    // Switching the feature off also changes the session: its scope becomes shared.
    expect((await auth.session()).branch_scope).toBe('shared')
  },
  async setTransferPolicy() {
    await branches.setTransferPolicy(false)
    expect((await branches.meta()).transfer_policy.approval_required).toBe(false)
  },
  async availability({ company }) {
    const { rows, total } = await branches.availability(1)
    // A null branch asks for the quantity over the whole company, which the total of the rows has
    // to match.
    expect(total).toBe(quantityOf(company.products.get(1), null))
    expect(rows.filter((row) => row.is_current)).toHaveLength(1)
  },
  async expenseAssignments(world) {
    const { id, period } = posted(world)
    // An expense without an allocation has no row at all, so the list starts out empty for that
    // day.
    expect((await branches.expenseAssignments(...period)).rows).toEqual({})
    await branches.allocateExpense(id, { kind: 'central', weights: {}, from: '', to: '' })
    expect((await branches.expenseAssignments(...period)).rows[id]).toMatchObject({ kind: 'central' })
  },
  async previewExpenseSplit() {
    const request = { amount: 100, branch_ids: [1, 2, 3], weights: { 1: 1, 2: 1, 3: 1 }, from: '', to: '' }
    const { lines } = await branches.previewExpenseSplit({ ...request, rule: 'fixed' })
    // Equal thirds of 100 can't be whole, yet the lines must add up to 100. The expected 33, 34,
    // 33 are the steps between the rounded running totals 33, 67 and 100.
    expect(lines.map((line) => line.amount)).toEqual([33, 34, 33])
    // The same weights of 1 each that the fixed rule accepts are refused under the manual rule.
    await expect(branches.previewExpenseSplit({ ...request, rule: 'manual' })).rejects.toMatchObject({
      kind: 'validation',
    })
  },
  async allocateExpense(world) {
    const { id, amount, period } = posted(world)
    const before = await branches.expenseReport(...period)
    // Weights of 3 and 1 give branch 2 three quarters: of an expense of 100,000 it would carry
    // 75,000. Only the difference between the reports is checked, since branch 2 may already have
    // costs that day.
    const weights = { 2: 3, 3: 1 }
    await branches.allocateExpense(id, { kind: 'shared', rule: 'area', branch_ids: [2, 3], weights, from: '', to: '' })
    const after = await branches.expenseReport(...period)
    // A branch missing from the report counts as 0.
    const of = (report: typeof before, id: number) => report.branches.find((row) => row.branch_id === id)?.amount ?? 0
    expect(of(after, 2) - of(before, 2)).toBe(Math.round((amount * 3) / 4))
    // Allocation moves a cost between branches and must neither add to nor take from the company's
    // total.
    expect(after.company_total).toBe(before.company_total)
  },
  async expenseReport(world) {
    const { amount, period } = posted(world)
    // Other expenses of the same day may be in the total, so the amount is a lower bound.
    expect((await branches.expenseReport(...period)).company_total).toBeGreaterThanOrEqual(amount)
  },
  distributionList: async () =>
    expect(await branches.distributionList()).toMatchObject({ eligibility: { eligible: true }, rows: [] }),
  async distributionCreate(world) {
    const { session } = await branches.distributionCreate('توزيع أول', distributionItems(world))
    expect(session).toMatchObject({ status: 'draft', total: 3, items: [{ product_id: 1 }, {}, {}] })
  },
  async distributionDetail(world) {
    const items = distributionItems(world)
    // Adds a fourth item, a copy of the cash item with an amount far beyond the balance. The cast
    // is needed because spreading items[1] loses the exact item type.
    const { session } = await branches.distributionCreate('توزيع', [...items, { ...items[1], amount: 9e12 } as never])
    const { preview } = await branches.distributionDetail(session.id)
    // One blocked item is enough to stop the whole session, while the preview still counts the
    // stock and staff items that could run.
    expect(preview).toMatchObject({ can_execute: false, summary: { blocked: 1, staff: 1, stock_units: 1 } })
    await expect(branches.distributionAct(session.id, 'approve')).rejects.toMatchObject({ kind: 'conflict' })
  },
  async distributionAct(world) {
    const { company } = world
    const { session } = await branches.distributionCreate('توزيع', distributionItems(world))
    await branches.distributionAct(session.id, 'approve')
    // Taken between approval and execution, so the one extra unit in branch 4 must come from
    // executing.
    const before = quantityOf(company.products.get(1), 4)
    expect((await branches.distributionAct(session.id, 'execute')).session.status).toBe('completed')
    expect(quantityOf(company.products.get(1), 4)).toBe(before + 1)
    expect(company.users.get(2).extra_branch_ids).toEqual([3])
    // After stock, cash and staff have moved, the check of the company's figures must find no
    // differences.
    expect(differences(company)).toEqual({})
  },
  async report({ company }) {
    const { branches: rows, totals } = await branches.report('', '')
    expect(rows).toHaveLength(4)
    expect(totals.sales).toBeGreaterThan(0)
    // The total cash must equal the ledger balances of treasury accounts 1, 2 and 3 together.
    expect(totals.cash).toBe([1, 2, 3].reduce((sum, treasury) => sum + company.books.balance({ treasury }), 0))
  },
  people: async () => expect((await branches.people()).rows).toContainEqual(expect.objectContaining({ id: 1 })),
  async assignPerson() {
    // A move changes the home branch itself; the extra mode used below adds a branch beside it.
    const { rows } = await branches.assignPerson(2, { branch_id: 2, mode: 'move' })
    expect(rows.find((person) => person.id === 2)).toMatchObject({ home_branch_id: 2, extras: [] })
  },
  async unassignPerson() {
    // Gives the person an extra branch first, so that the removal has something to take away.
    await branches.assignPerson(2, { branch_id: 2, mode: 'extra' })
    const { rows } = await branches.unassignPerson(2, 2)
    expect(rows.find((person) => person.id === 2)?.extras).toEqual([])
  },
  async switchScope({ signIn }) {
    await branches.switchScope({ view_all: true })
    expect(await auth.session()).toMatchObject({ branch: null, branch_scope: 'all' })
    // This user may switch to branch 2 but not view all branches at once, so the refusal concerns
    // the wide view and not switching as such.
    await signIn('noor.s')
    await branches.switchScope({ branch_id: 2 })
    expect((await auth.session()).branch?.id).toBe(2)
    await expect(branches.switchScope({ view_all: true })).rejects.toMatchObject({ kind: 'forbidden' })
  },
}
