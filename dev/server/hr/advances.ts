import { z } from 'zod'
import { type Company, partOf } from '../company/company'
import { Table } from '../company/tables'
import { timestamp } from '../company/time'
import { loansOf, remainingParts, schedule } from '../finance/loans'
import { makeVoucher } from '../finance/posting'
import type { Call } from '../http/call'
import { amount, id, number, text } from '../http/input'
import { conflict } from '../http/refusal'
import { expectCurrent } from '../http/revisions'
import { payloadOf, personName, personOf, remember, revise, today } from './records'

interface Advance {
  id: number
  person_id: number
  amount: number
  instalments: number
  /** YYYY-MM */
  first_month: string
  reason: string
  status: 'pending' | 'approved' | 'rejected' | 'paid'
  version: number
  /** The contract in the accounts once it was paid out. */
  loan_id: number | null
}

const requests = partOf(() => new Table<Advance>())

/** All advances, among them those that the accountant gave without a request. */
export function advancesOf(company: Company) {
  const table = requests(company)
  const known = new Set(table.rows.map((advance) => advance.loan_id))
  for (const loan of loansOf(company).rows)
    if (loan.direction === 'employee' && loan.status !== 'draft' && loan.party_id && !known.has(loan.id))
      table.add({
        person_id: loan.party_id,
        amount: loan.principal,
        instalments: loan.schedule.length,
        first_month: loan.first_due.slice(0, 7),
        reason: loan.notes,
        status: 'paid',
        version: 1,
        loan_id: loan.id,
      })
  return table.rows
}

export const addAdvance = (company: Company, fields: Omit<Advance, 'id' | 'version' | 'loan_id'>) =>
  requests(company).add({ ...fields, version: 1, loan_id: null })

export function showAdvance(company: Company, { loan_id, ...advance }: Advance) {
  const loan = loansOf(company).find(loan_id)
  const remaining = loan ? remainingParts(loan).principal : 0
  const repaid = loan ? advance.amount - remaining : 0
  const status = loan && repaid ? (remaining ? 'repaying' : 'repaid') : advance.status
  return { ...personName(company, advance.person_id), ...advance, status, repaid, remaining }
}

function openedAdvance(call: Call, advanceId: number, version: number, status: Advance['status']) {
  const advance = requests(call.company).get(advanceId, 'السلفة غير موجودة.')
  personOf(call, advance.person_id, 'hr.advance.view')
  expectCurrent(version, advance.version)
  if (advance.status !== status) throw conflict('حالة السلفة لا تسمح بهذا الإجراء.')
  return advance
}

export const advanceCommands = {
  request(call: Call) {
    const wanted = payloadOf(
      call,
      z.object({
        person_id: id,
        amount,
        instalments: number.pipe(z.int().min(1, 'عدد الأقساط غير صحيح.').max(60)),
        first_month: z.string().regex(/^\d{4}-(0[1-9]|1[0-2])$/, 'اختر شهر أول استقطاع.'),
        reason: text,
      }),
    )
    const person = personOf(call, wanted.person_id, 'hr.advance.create')
    remember(call.company, person.id, 'advance.request')
    const { id: advanceId, version } = addAdvance(call.company, { ...wanted, status: 'pending' })
    return { id: advanceId, version }
  },

  decide(call: Call) {
    const { advance_id, version, status } = payloadOf(
      call,
      z.object({ advance_id: id, version: number, status: z.enum(['approved', 'rejected']) }),
    )
    const advance = openedAdvance(call, advance_id, version, 'pending')
    return revise(advance, { status })
  },

  pay(call: Call) {
    const { company, user } = call
    const { advance_id, version, treasury_account_id } = payloadOf(
      call,
      z.object({ advance_id: id, version: number, treasury_account_id: id }),
    )
    const advance = openedAdvance(call, advance_id, version, 'approved')
    const { branch_id, name } = company.people.get(advance.person_id)
    company.books.expectFunds(treasury_account_id, advance.amount)
    company.books.expectOpen(today(company))
    const parts = { principal: advance.amount, interest: 0, fees: 0 }
    const first_due = `${advance.first_month}-01`
    const party = { party_id: advance.person_id, party_name: name, branch_id, treasury_account_id }
    const loan = loansOf(company).add({
      ...parts,
      ...party,
      direction: 'employee',
      upfront_fee: 0,
      first_due,
      starts_on: today(company),
      status: 'draft',
      version: 1,
      notes: advance.reason,
      schedule: schedule(parts, advance.instalments, first_due),
      schedule_history: [],
      accrued: 0,
      audit: [{ action: 'contract.create', at: timestamp(company.now()), created_by: user.id, details: {} }],
    })
    const fields = {
      ...party,
      kind: 'payment',
      category: 'employee_advance',
      category_label: 'سلفة موظف',
      party_type: 'employee',
      amount: advance.amount,
      target_account_id: null,
      transaction_date: today(company),
      notes: advance.reason,
      payload: {},
    } as const
    makeVoucher(company, user.id, fields, 'posted', { type: 'loan', id: loan.id })
    Object.assign(advance, { status: 'paid', loan_id: loan.id, version: advance.version + 1 })
    remember(company, advance.person_id, 'advance.pay')
    return { id: advance.id, version: advance.version }
  },
}
