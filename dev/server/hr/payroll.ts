/*
 * Calculates monthly salaries per branch and carries them from draft through review and approval
 * to payment. `prepare` opens a run and `calculate` fills it with one item per person; `decide`
 * moves it on, and approval books the debt through `owe`, after which `pay` settles items in one
 * or more parts. Until approval a run can be recalculated, which replaces its items; afterwards
 * its figures are fixed. Versions guard a run against decisions made on an outdated view.
 */
import { z } from 'zod'
import { type Company, partOf } from '../company/company'
import { sum } from '../company/lists'
import type { Person } from '../company/records'
import { postExpense } from '../company/spending'
import { Table } from '../company/tables'
import { timestamp } from '../company/time'
import { loansOf, remainingOn, repayFromSalary } from '../finance/loans'
import type { Call } from '../http/call'
import { amount, id, number, requiredText, text } from '../http/input'
import { conflict, invalid } from '../http/refusal'
import { expectCurrent } from '../http/revisions'
import { daysOf, monthOf } from './attendance'
import { branchOf, fileOf, hrOf, payloadOf, personName, personOf, remember, revise, today } from './records'

/** The salaries of one branch for one month. */
interface Run {
  id: number
  branch_id: number
  month: string
  /**
   * Moves from draft to reviewed to approved. A recalculation or a new adjustment sends a reviewed
   * run back to draft; nothing here leads out of approved.
   */
  status: 'draft' | 'reviewed' | 'approved'
  /**
   * Empty until `owe` has booked the run.
   */
  approved_at: string
  version: number
}

/** What the salary of one person consists of. */
interface Pay {
  salary: number
  overtime: number
  allowances: number
  lateness: number
  absences: number
  deductions: number
  /** Instalments of advances that are kept back. */
  advance: number
}

interface PayItem {
  id: number
  run_id: number
  person_id: number
  /**
   * A stored result: later changes to the person's terms or attendance do not reach it until the
   * run is calculated again.
   */
  pay: Pay
  /**
   * Grows by one entry for each part payment; the amount paid is summed from here and not stored
   * separately.
   */
  payments: { at: string; amount: number; account: string; reference: string }[]
}

export const payrollOf = partOf(() => ({ runs: new Table<Run>(), items: new Table<PayItem>() }))

export const grossOf = ({ pay }: PayItem) => pay.salary + pay.overtime + pay.allowances
/**
 * Includes the advance, so the net is what the person really receives. `owe` has to add the
 * advance back to get the full cost.
 */
export const deductionsOf = ({ pay }: PayItem) => pay.lateness + pay.absences + pay.deductions + pay.advance
const netOf = (item: PayItem) => grossOf(item) - deductionsOf(item)
const paidOf = (item: PayItem) => sum(item.payments, (payment) => payment.amount)

export const addRun = (company: Company, fields: Omit<Run, 'id' | 'version'>) =>
  payrollOf(company).runs.add({ ...fields, version: 1 })

/** What a month's part up to a day is worth. */
export const workedUntil = (company: Company, person: Person, day: string) =>
  fileOf(company, person).salary_type === 'monthly'
    ? Math.round((person.salary * Math.min(30, Number(day.slice(8)))) / 30)
    : 0

/**
 * Chooses the base by type of salary. A weekly 70,000 over a month of 30 days gives 70,000 × 30 /
 * 7 = 300,000; an hourly 3,000 with 90 minutes worked gives 4,500. An unlisted type counts as
 * monthly.
 */
function baseSalary(company: Company, person: Person, month: string, attended: ReturnType<typeof monthOf>) {
  const { salary_type, offboarding } = fileOf(company, person)
  // Comes before the choice by type, because someone who leaves is paid only up to the last day.
  // `staffOf` admits a terminated person just for the month of that day.
  if (offboarding) return workedUntil(company, person, offboarding.ends_on)
  switch (salary_type) {
    case 'weekly':
      return Math.round((person.salary * daysOf(month).length) / 7)
    case 'daily':
      return person.salary * attended.days
    case 'hourly':
      return Math.round((person.salary * attended.worked_minutes) / 60)
    case 'commission':
      return 0
    default:
      return person.salary
  }
}

/**
 * Takes the instalments of the month and any earlier ones still open, but none from later months.
 * With 50,000 due in each of March, April and May and nothing repaid, April gives 100,000. A loan
 * with nothing due stays in the result with zero.
 */
const dueAdvances = (company: Company, personId: number, month: string) =>
  loansOf(company)
    .rows.filter((loan) => loan.direction === 'employee' && loan.status === 'active' && loan.party_id === personId)
    .map((loan) => ({
      loan,
      due: sum(loan.schedule, (instalment) => (instalment.due_date.slice(0, 7) <= month ? remainingOn(instalment) : 0)),
    }))

/**
 * Adds up the earnings first and then lets each deduction take from what is left, so the net
 * cannot fall below zero.
 */
function payOf(company: Company, person: Person, month: string): Pay {
  const { overtime_hourly_bonus, late_minute_penalty, absence_daily_penalty } = fileOf(company, person)
  const attended = monthOf(company, person, month)
  const adjusted = (kind: string) =>
    sum(
      hrOf(company).adjustments.rows.filter(
        (entry) => entry.person_id === person.id && entry.month === month && entry.kind === kind,
      ),
      (entry) => entry.amount,
    )
  const salary = baseSalary(company, person, month, attended)
  // The bonus is per hour but attendance counts minutes: 45 minutes at 2,000 an hour give 1,500.
  const overtime = Math.round((attended.overtime_minutes / 60) * overtime_hourly_bonus)
  let left = salary + overtime + adjusted('allowance')
  /** Nobody owes the company a salary. */
  const take = (wanted: number) => {
    // The calls below run in the order of the fields, which sets the priority. From 100,000,
    // lateness of 30,000 and absences of 50,000 leave 20,000; a deduction of 40,000 is then cut to
    // 20,000 and the advance gets nothing. Moving the fields would change who bears the shortfall.
    const taken = Math.min(left, wanted)
    left -= taken
    return taken
  }
  return {
    salary,
    overtime,
    allowances: adjusted('allowance'),
    lateness: take(attended.late_minutes * late_minute_penalty),
    absences: take(attended.absences * absence_daily_penalty),
    deductions: take(adjusted('deduction')),
    advance: take(sum(dueAdvances(company, person.id, month), ({ due }) => due)),
  }
}

/** Who is paid for the month: whoever worked in the branch in it. */
const staffOf = (company: Company, { branch_id, month }: Pick<Run, 'branch_id' | 'month'>) =>
  company.people.rows.filter((person) => {
    const { status, offboarding } = fileOf(company, person)
    // Both months are text of the form YYYY-MM, so comparing them as strings follows the calendar.
    // Someone who joins during the month is included.
    if (person.branch_id !== branch_id || person.joined_on.slice(0, 7) > month) return false
    return status === 'active' || status === 'leave' || offboarding?.ends_on.slice(0, 7) === month
  })

/**
 * Discards the items of the run and creates new ones, with new ids and no payments. Callers must
 * therefore rule out an approved run first, or recorded payments would be lost.
 */
export function calculate(company: Company, run: Run) {
  const { items } = payrollOf(company)
  // Loops over a filtered copy, so removing items does not disturb the loop.
  for (const item of items.rows.filter(({ run_id }) => run_id === run.id)) items.remove(item.id)
  for (const person of staffOf(company, run))
    items.add({ run_id: run.id, person_id: person.id, pay: payOf(company, person, run.month), payments: [] })
}

const itemsOf = (company: Company, run: Run) => payrollOf(company).items.rows.filter(({ run_id }) => run_id === run.id)

/**
 * Joins an item with its run and derives the totals. `pay` relies on the status and remainder from
 * here for its checks.
 */
export function showPayItem(company: Company, item: PayItem) {
  const run = payrollOf(company).runs.get(item.run_id)
  const [net, paid] = [netOf(item), paidOf(item)]
  // Before approval nothing can have been paid, so the whole net remains.
  const remaining = run.status === 'approved' ? net - paid : net
  return {
    ...personName(company, item.person_id),
    id: item.id,
    run_id: run.id,
    run_version: run.version,
    status: run.status === 'approved' && !remaining ? 'paid' : run.status,
    date: run.month,
    gross: grossOf(item),
    deductions: deductionsOf(item),
    net,
    paid,
    remaining,
    calculation: { ...item.pay },
  }
}

/** Approved items with their month, oldest first. */
export const approvedItems = (company: Company, personId?: number) =>
  payrollOf(company).items.rows.flatMap((item) => {
    // An item carries no month or status of its own; both come from its run.
    const run = payrollOf(company).runs.get(item.run_id)
    return run.status === 'approved' && (!personId || item.person_id === personId) ? [{ item, run }] : []
  })

export const salaryDue = (company: Company, personId?: number) =>
  sum(approvedItems(company, personId), ({ item }) => netOf(item) - paidOf(item))

const month = z.string().regex(/^\d{4}-(0[1-9]|1[0-2])$/, 'اختر الشهر.')

/**
 * Gate for changing a run: it must exist, lie in a branch open to the user, match the version the
 * user saw and not be approved.
 */
function openedRun(call: Call, runId: number, version: number) {
  const run = payrollOf(call.company).runs.get(runId, 'المسير غير موجود.')
  branchOf(call, run.branch_id)
  expectCurrent(version, run.version)
  if (run.status === 'approved') throw conflict('المسير معتمد ولا يمكن تعديله.')
  return run
}

export const payrollCommands = {
  prepare(call: Call) {
    const { company } = call
    const wanted = payloadOf(call, z.object({ branch_id: id, month }))
    branchOf(call, wanted.branch_id)
    const { runs } = payrollOf(company)
    // Keeps one run per branch and month. `adjust` depends on this when it looks for the run with
    // `find`.
    if (runs.rows.some((run) => run.branch_id === wanted.branch_id && run.month === wanted.month))
      throw conflict(`مسير ${wanted.month} لهذا الفرع موجود مسبقاً.`)
    if (!staffOf(company, wanted).length) throw invalid('لا يوجد موظفون لهذه الفترة.')
    const run = addRun(company, { ...wanted, status: 'draft', approved_at: '' })
    calculate(company, run)
    return { id: run.id, version: run.version }
  },

  recalculate(call: Call) {
    const { run_id, version } = payloadOf(
      call,
      z.object({ run_id: id, version: number, reason: requiredText('اكتب سبب إعادة الاحتساب.') }),
    )
    const run = openedRun(call, run_id, version)
    calculate(call.company, run)
    // Back to draft, because a review of the old figures says nothing about the new ones.
    return revise(run, { status: 'draft' })
  },

  decide(call: Call) {
    const { company } = call
    const { run_id, version, status } = payloadOf(
      call,
      z.object({ run_id: id, version: number, status: z.enum(['reviewed', 'approved']) }),
    )
    call.need(status === 'reviewed' ? 'hr.payroll.review' : 'hr.payroll.approve')
    const run = openedRun(call, run_id, version)
    // Each step needs the one before it: only a draft can be reviewed and only a reviewed run
    // approved. Repeating a step is refused too.
    if (run.status !== (status === 'reviewed' ? 'draft' : 'reviewed')) throw conflict('راجع المسير قبل اعتماده.')
    // Books before the status changes, so a refusal in `owe` leaves the run reviewed.
    if (status === 'approved') owe(company, run)
    return revise(run, { status })
  },

  pay(call: Call) {
    const { company } = call
    const sent = payloadOf(call, z.object({ item_id: id, treasury_account_id: id, amount, reference: text }))
    const item = payrollOf(company).items.get(sent.item_id, 'الراتب غير موجود.')
    const person = personOf(call, item.person_id, 'hr.payroll.pay')
    const { status, remaining } = showPayItem(company, item)
    // `paid` is never stored on a run; `showPayItem` derives it when an approved item has nothing
    // left. Drafts and reviewed runs are refused here as well.
    if (status !== 'approved') throw conflict(status === 'paid' ? 'الراتب مصروف بالكامل.' : 'المسير غير معتمد بعد.')
    if (sent.amount > remaining) throw conflict('المبلغ أكبر من المتبقي من الراتب.')
    // Funds and open books are checked before the posting, so a refusal leaves neither an entry
    // nor a payment.
    company.books.expectFunds(sent.treasury_account_id, sent.amount)
    company.books.expectOpen(today(company))
    // Reduces the debt that approval booked. The salary cost is not booked again, since `owe` has
    // already done so for the whole run.
    company.books.post({
      debit: 'accrued_expenses',
      credit: { treasury: sent.treasury_account_id },
      amount: sent.amount,
      description: `راتب ${person.name}`,
      branch_id: person.branch_id,
      source: { type: 'payroll_payment', id: item.id },
    })
    // The name is stored as text with the payment, so renaming the account later leaves the
    // payment as it was.
    const account = company.books.treasury.get(sent.treasury_account_id).name
    item.payments.push({ at: timestamp(company.now()), amount: sent.amount, account, reference: sent.reference })
    remember(company, person.id, 'payroll.pay', sent.reference)
    // `remaining` was worked out before this payment was added, so the amount still has to be
    // subtracted.
    return { id: item.id, remaining: remaining - sent.amount }
  },

  adjust(call: Call) {
    const { company } = call
    const adjustment = payloadOf(
      call,
      z.object({
        person_id: id,
        month,
        kind: z.enum(['allowance', 'deduction']),
        title: requiredText('اكتب سبب التسوية.'),
        amount,
      }),
    )
    const person = personOf(call, adjustment.person_id, 'hr.payroll.prepare')
    // There may be no run yet. The adjustment then simply waits in its table, and `prepare` picks
    // it up through `payOf`.
    const run = payrollOf(company).runs.rows.find(
      (run) => run.branch_id === person.branch_id && run.month === adjustment.month,
    )
    if (run?.status === 'approved') throw conflict(`مسير ${adjustment.month} معتمد؛ أضف التسوية لشهر لاحق.`)
    const { id: adjustmentId } = hrOf(company).adjustments.add(adjustment)
    if (run) {
      calculate(company, run)
      // The higher version makes a decision based on the earlier figures fail in `openedRun`.
      Object.assign(run, { status: 'draft', version: run.version + 1 })
    }
    return { id: adjustmentId }
  },
}

/** From now on the company owes these salaries; what was lent to the staff is kept back. */
function owe(company: Company, run: Run) {
  // This check and the one on advances stand before the first write, so a refusal leaves no
  // half-booked run.
  company.books.expectOpen(today(company))
  const items = itemsOf(company, run)
  const kept = items.flatMap((item) => {
    const due = dueAdvances(company, item.person_id, run.month)
    // An advance may have been repaid in another way since the calculation. Keeping back more than
    // is still due would repay it twice, so the run has to be recalculated.
    if (item.pay.advance > sum(due, (advance) => advance.due))
      throw conflict('تغيّرت سلف الموظفين؛ أعد احتساب المسير قبل اعتماده.')
    // Spreads the kept amount over the loans in order: 50,000 against dues of 30,000 and 40,000
    // puts 30,000 on the first and 20,000 on the second.
    let left = item.pay.advance
    return due.map(({ loan, due }) => {
      const amount = Math.min(left, due)
      left -= amount
      return { item, loan, amount }
    })
  })
  const now = timestamp(company.now())
  // The expense is net pay plus advances kept back, because an instalment is still part of what
  // the work cost. No treasury account is named: money leaves later, item by item, in `pay`.
  const expense = company.expenses.add({
    title: `رواتب ${run.month} — ${company.branches.get(run.branch_id).name}`,
    category: 'salaries',
    amount: sum(items, (item) => netOf(item) + item.pay.advance),
    note: '',
    expense_date: today(company),
    post_time: '',
    treasury_account_id: null,
    branch_id: run.branch_id,
    status: 'scheduled',
    series: null,
    is_payroll: true,
    created_at: now,
  })
  postExpense(company, expense)
  // Loans that received no share are skipped, so no empty repayment is made.
  for (const { item, loan, amount } of kept) if (amount) repayFromSalary(company, loan, amount, item.id)
  run.approved_at = now
}
