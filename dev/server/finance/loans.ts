import { type Company, partOf } from '../company/company'
import { sum } from '../company/lists'
import { Table } from '../company/tables'
import { addMonths, businessDate } from '../company/time'
import { conflict, invalid } from '../http/refusal'
import { type AuditEntry, book, expectFunds, ownAccount, type Undo, type Voucher } from './vouchers'

const PARTS = ['principal', 'interest', 'fees'] as const
type Part = (typeof PARTS)[number]
type Parts = Record<Part, number>

interface LoanInstalment extends Parts {
  number: number
  due_date: string
  paid: Parts
}

export interface Loan extends Parts {
  id: number
  /** Taken by the company, given by it, or an advance to an employee. */
  direction: 'borrowed' | 'lent' | 'employee'
  party_id: number | null
  party_name: string
  branch_id: number
  /** Kept back by the lender when the money is paid out. */
  upfront_fee: number
  treasury_account_id: number
  first_due: string
  starts_on: string
  status: 'draft' | 'active' | 'closed'
  version: number
  notes: string
  schedule: LoanInstalment[]
  schedule_history: { version: number; rows: Omit<LoanInstalment, 'paid'>[] }[]
  /** Interest that was booked as a cost before it was paid. */
  accrued: number
  /** Instalments of an employee's advance that were kept back from his salary. */
  salary_deductions?: { payroll_item_id: number; amount: number }[]
  audit: AuditEntry[]
}

export const loansOf = partOf(() => new Table<Loan>())

export const loanNumber = ({ id }: Pick<Loan, 'id'>) => `LN-${String(id).padStart(4, '0')}`

const total = (parts: Parts) => parts.principal + parts.interest + parts.fees

/** Parts that add up exactly: the last instalment takes the remainders. */
export function schedule(parts: Parts, count: number, firstDue: string, firstNumber = 1): LoanInstalment[] {
  const share = (amount: number, index: number) =>
    index < count - 1 ? Math.floor(amount / count) : amount - Math.floor(amount / count) * (count - 1)
  return Array.from({ length: count }, (_, index) => ({
    number: firstNumber + index,
    due_date: addMonths(firstDue, index),
    principal: share(parts.principal, index),
    interest: share(parts.interest, index),
    fees: share(parts.fees, index),
    paid: { principal: 0, interest: 0, fees: 0 },
  }))
}

export const remainingOn = (instalment: LoanInstalment) => total(instalment) - total(instalment.paid)

const remainingPart = (loan: Loan, part: Part) =>
  sum(loan.schedule, (instalment) => instalment[part] - instalment.paid[part])

/** What is still to be paid back. */
export const remainingParts = (loan: Loan): Parts => ({
  principal: remainingPart(loan, 'principal'),
  interest: remainingPart(loan, 'interest'),
  fees: remainingPart(loan, 'fees'),
})

export function showLoan(company: Company, loan: Loan) {
  const today = businessDate(company.now())
  const open = loan.schedule.filter((instalment) => remainingOn(instalment) > 0)
  const remaining = remainingParts(loan)
  const { accrued, schedule_history, schedule, party_id, ...fields } = loan
  const whole = total(loan)
  return {
    ...fields,
    number: loanNumber(loan),
    received_amount: loan.principal - loan.upfront_fee,
    remaining_principal: remaining.principal,
    remaining_interest: remaining.interest,
    remaining_fees: remaining.fees,
    remaining_total: total(remaining),
    progress: Math.round(((whole - total(remaining)) / whole) * 100),
    instalments: schedule.length,
    next_due: loan.status === 'closed' ? null : (open[0]?.due_date ?? null),
    next_amount: open[0] ? remainingOn(open[0]) : 0,
    overdue:
      loan.status === 'active'
        ? sum(
            open.filter((instalment) => instalment.due_date < today),
            remainingOn,
          )
        : 0,
    schedule: schedule.map(({ paid, ...instalment }) => ({
      ...instalment,
      total: total(instalment),
      remaining: total(instalment) - total(paid),
      status:
        total(paid) === total(instalment)
          ? 'paid'
          : instalment.due_date < today
            ? 'overdue'
            : total(paid) > 0
              ? 'partial'
              : 'active',
    })),
    schedule_history,
    salary_deductions: loan.salary_deductions ?? [],
  }
}

const loanOf = (company: Company, voucher: Voucher) => loansOf(company).get(voucher.source?.id, 'العقد غير موجود.')

/** Pays a loan out, in whichever direction. */
export function postFunding(company: Company, voucher: Voucher): Undo {
  const loan = loanOf(company, voucher)
  if (loan.status !== 'draft') throw conflict('العقد ممول مسبقاً.')
  const own = ownAccount(voucher)
  if (loan.direction === 'borrowed') {
    book(company, voucher, own, 'loans_received', loan.principal - loan.upfront_fee)
    book(company, voucher, 'finance_costs', 'loans_received', loan.upfront_fee)
  } else {
    expectFunds(company, voucher)
    book(company, voucher, loan.direction === 'lent' ? 'loans_granted' : 'employee_advances', own)
  }
  loan.status = 'active'
  return () => {
    if (total(remainingParts(loan)) !== total(loan)) throw conflict('سُددت أقساط من العقد؛ اعكسها أولاً.')
    loan.status = 'draft'
  }
}

/** How a payment falls on principal, interest and fees: as stated in the form, else by the schedule. */
function partsOf(loan: Loan, { amount, payload }: Voucher): Parts {
  if (payload.principal === undefined || payload.principal === '') {
    let left = amount
    const parts: Parts = { principal: 0, interest: 0, fees: 0 }
    for (const instalment of loan.schedule)
      for (const part of ['fees', 'interest', 'principal'] as const) {
        const paid = Math.min(left, instalment[part] - instalment.paid[part])
        parts[part] += paid
        left -= paid
      }
    if (left > 0) throw conflict('المبلغ أكبر من المتبقي على العقد.')
    return parts
  }
  const parts = Object.fromEntries(PARTS.map((part) => [part, Number(payload[part] ?? 0)])) as Parts
  if (total(parts) !== amount) throw invalid('مجموع الأصل والفوائد والرسوم يجب أن يساوي مبلغ القسط.')
  const remaining = remainingParts(loan)
  if (PARTS.some((part) => parts[part] < 0 || parts[part] > remaining[part]))
    throw conflict('المبلغ أكبر من المتبقي على العقد.')
  return parts
}

/** Counts paid parts towards the earliest instalments; `sign` -1 takes them from the latest. */
function settle(loan: Loan, parts: Parts, sign: 1 | -1) {
  const order = sign > 0 ? loan.schedule : loan.schedule.toReversed()
  for (const part of PARTS) {
    let left = parts[part]
    for (const instalment of order) {
      const share = Math.min(left, sign > 0 ? instalment[part] - instalment.paid[part] : instalment.paid[part])
      instalment.paid[part] += sign * share
      left -= share
    }
  }
  loan.status = total(remainingParts(loan)) === 0 ? 'closed' : 'active'
}

/** An instalment, paid by the company or to it. */
export function postInstalment(company: Company, voucher: Voucher): Undo {
  const loan = loanOf(company, voucher)
  if (loan.status !== 'active') throw conflict('العقد غير فعال.')
  const own = ownAccount(voucher)
  const parts = partsOf(loan, voucher)
  let fromAccrued = 0
  if (loan.direction === 'borrowed') {
    expectFunds(company, voucher)
    fromAccrued = Math.min(loan.accrued, parts.interest)
    book(company, voucher, 'loans_received', own, parts.principal)
    book(company, voucher, 'accrued_expenses', own, fromAccrued)
    book(company, voucher, 'finance_costs', own, parts.interest - fromAccrued + parts.fees)
  } else {
    book(company, voucher, own, loan.direction === 'lent' ? 'loans_granted' : 'employee_advances', parts.principal)
    book(company, voucher, own, 'other_income', parts.interest + parts.fees)
  }
  loan.accrued -= fromAccrued
  settle(loan, parts, 1)
  voucher.payload = { ...voucher.payload, ...parts }
  return () => {
    loan.accrued += fromAccrued
    settle(loan, parts, -1)
  }
}

/** Keeps an instalment of an employee's advance back from a salary that the company owes. */
export function repayFromSalary(company: Company, loan: Loan, amount: number, payrollItemId: number) {
  company.books.post({
    debit: 'accrued_expenses',
    credit: 'employee_advances',
    amount,
    description: `استقطاع سلفة ${loan.party_name}`,
    branch_id: loan.branch_id,
    source: { type: 'salary_deduction', id: payrollItemId },
  })
  settle(loan, { principal: amount, interest: 0, fees: 0 }, 1)
  loan.salary_deductions = [...(loan.salary_deductions ?? []), { payroll_item_id: payrollItemId, amount }]
}
