/*
 * Decides which branches carry an expense: its own branch, the centre, or several branches in
 * parts. `allocate` stores that choice by expense id, and `expenseShares` reads it back to add up
 * a period for the branch reports. `preview` and `allocate` split through the same function, so
 * with the same data the window shows the parts that will be saved.
 */
import { z } from 'zod'
import { type Company, partOf } from '../company/company'
import { sum } from '../company/lists'
import { isLive, totalOf } from '../company/sales'
import { businessDate } from '../company/time'
import type { Call } from '../http/call'
import { amount, id, number, optionalDate } from '../http/input'
import { invalid } from '../http/refusal'
import type { Group } from '../http/router'

const BASE = '/api/v1/desktop/branches/expense-allocation'

export const expenseAllocation: Group = {
  ok: {
    [`GET ${BASE}/assignments`]: [['allocate_branch_expenses', 'manage_branches'], assignments],
    [`GET ${BASE}/report`]: [['allocate_branch_expenses', 'manage_branches'], report],
    [`POST ${BASE}/preview`]: [['allocate_branch_expenses', 'manage_branches'], preview],
    [`POST ${BASE}/{id}`]: [['allocate_branch_expenses', 'manage_branches'], allocate],
  },
}

/**
 * The weight is what the rule measured for the branch. It is null for manual lines, where the
 * amount itself was typed in.
 */
interface Line {
  branch_id: number
  weight: number | null
  amount: number
}
/**
 * There is no kind for an expense that stays with its own branch, as that is expressed by having
 * no assignment. A central one has no rule and no lines.
 */
interface Assignment {
  kind: 'central' | 'shared'
  rule: string | null
  lines: Line[]
}
/** By expense id. An expense without one belongs to its own branch. */
const assignmentsOf = partOf(() => new Map<number, Assignment>())

/**
 * Only posted expenses count. An empty bound leaves the period open on that side, and both bounds
 * are included.
 */
const expensesIn = (company: Company, from: string, to: string) =>
  company.expenses.rows.filter(
    ({ status, expense_date }) => status === 'posted' && (!from || expense_date >= from) && (!to || expense_date <= to),
  )

/** How a period's expenses fall on the branches. */
export function expenseShares(company: Company, from: string, to: string) {
  const branches = new Map<number, number>()
  const add = (branchId: number, amount: number) => branches.set(branchId, (branches.get(branchId) ?? 0) + amount)
  let central = 0
  for (const expense of expensesIn(company, from, to)) {
    // Each expense goes one way only: whole to its own branch, whole to the centre, or line by
    // line to several. That is why nothing is ever unassigned below.
    const assignment = assignmentsOf(company).get(expense.id)
    if (!assignment) add(expense.branch_id, expense.amount)
    else if (assignment.kind === 'central') central += expense.amount
    else for (const line of assignment.lines) add(line.branch_id, line.amount)
  }
  return { branches, central, unassigned: 0 }
}

function assignments({ company, query }: Call) {
  const known = assignmentsOf(company)
  // Expenses without an assignment are left out, which tells the window that they belong to their
  // own branch.
  const shown = expensesIn(company, query.text('from'), query.text('to')).filter(({ id }) => known.has(id))
  return { rows: Object.fromEntries(shown.map(({ id }) => [id, known.get(id)])) }
}

function report({ company, query }: Call) {
  const [from, to] = [query.text('from'), query.text('to')]
  const { branches, central, unassigned } = expenseShares(company, from, to)
  return {
    from,
    to,
    branches: [...branches].map(([branch_id, amount]) => {
      return { branch_id, branch: company.branches.get(branch_id).name, amount }
    }),
    central,
    unassigned,
    company_total: sum(expensesIn(company, from, to), (expense) => expense.amount),
  }
}

/**
 * Weights are keyed by branch id and matter for the fixed, area and manual rules. The dates matter
 * for the sales rule only.
 */
const split = z.object({
  rule: z.enum(['fixed', 'sales', 'employees', 'area', 'manual']),
  branch_ids: z.array(id),
  weights: z.record(z.string(), number),
  from: optionalDate,
  to: optionalDate,
})

/** Each branch's part in whole dinars; the parts add up to the amount. */
function splitExpense(company: Company, amount: number, request: z.infer<typeof split>): Line[] {
  const { rule, from, to } = request
  const weightOf = (branchId: number) => {
    // Counts active users by home branch; extra branches add no weight, so nobody is counted
    // twice.
    if (rule === 'employees')
      return company.users.rows.filter((user) => user.active && user.branch_id === branchId).length
    // A chosen branch without a weight counts as 0 and still gets a line.
    if (rule !== 'sales') return request.weights[branchId] ?? 0
    const sold = company.orders.rows.filter((order) => {
      const date = businessDate(order.created_at)
      return order.branch_id === branchId && isLive(order) && (!from || date >= from) && (!to || date <= to)
    })
    return sum(sold, totalOf)
  }
  const shares = request.branch_ids.map((branchId) => {
    return { branch_id: company.branches.get(branchId).id, weight: weightOf(branchId) }
  })
  const total = sum(shares, (share) => share.weight)
  // Also protects the division below from a total of zero, for instance when no chosen branch sold
  // anything.
  if (total <= 0) throw invalid('أدخل وزناً لفرع واحد على الأقل.')
  // Manual weights are the amounts themselves, so the formula below returns them unchanged once
  // they add up.
  if (rule === 'manual' && total !== amount) throw invalid('مجموع المبالغ لا يساوي مبلغ المصروف.')
  // Rounds the running total instead of each part, so no dinar is lost or gained. Splitting 100
  // over weights 1, 1 and 1 gives running totals of 33, 67 and 100, and so parts of 33, 34 and 33.
  let [weighed, given] = [0, 0]
  return shares.map(({ branch_id, weight }) => {
    weighed += weight
    const part = Math.round((amount * weighed) / total) - given
    given += part
    return { branch_id, weight: rule === 'manual' ? null : weight, amount: part }
  })
}

function preview(call: Call) {
  // Takes the amount from the request, as there may be no saved expense yet, and stores nothing.
  const request = call.read(split.extend({ amount }))
  const lines = splitExpense(call.company, request.amount, request)
  return {
    amount: request.amount,
    lines: lines.map((line) => ({ ...line, branch: call.company.branches.get(line.branch_id).name })),
  }
}

function allocate(call: Call) {
  const { company } = call
  const expense = company.expenses.get(call.id(), 'المصروف غير موجود أو تم حذفه.')
  // Read on its own first, because only a shared expense sends the fields of a split.
  const { kind } = call.read(z.object({ kind: z.enum(['branch', 'central', 'shared']) }))
  const known = assignmentsOf(company)
  // Forgetting the assignment gives the expense back to its own branch.
  if (kind === 'branch') known.delete(expense.id)
  else if (kind === 'central') known.set(expense.id, { kind, rule: null, lines: [] })
  else {
    const request = call.read(split)
    // The split is worked out before anything is stored, so a refusal keeps the previous
    // assignment. The saved lines are fixed amounts; later sales or staff changes do not shift
    // them.
    known.set(expense.id, { kind, rule: request.rule, lines: splitExpense(company, expense.amount, request) })
  }
  return { expense_id: expense.id, kind }
}
