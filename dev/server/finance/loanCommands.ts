import { z } from 'zod'
import { sum } from '../company/lists'
import { timestamp } from '../company/time'
import type { Call } from '../http/call'
import { amount, date, id, number, optionalId, requiredText, text } from '../http/input'
import { conflict, invalid } from '../http/refusal'
import { expectCurrent } from '../http/revisions'
import { type Loan, loanNumber, loansOf, remainingParts, schedule } from './loans'
import { makeLoanVoucher } from './voucherCommands'
import { record, vouchersOf } from './vouchers'

const part = z.union([number, z.literal('')]).transform((value) => value || 0)
const loanForm = z.object({
  direction: z.enum(['borrowed', 'lent', 'employee']),
  person_id: optionalId,
  party_name: text,
  principal: amount,
  interest: part,
  fees: part,
  upfront_fee: part,
  instalments: number.pipe(z.int().min(1).max(360)),
  first_due: date,
  starts_on: date,
  treasury_account_id: id,
  branch_id: optionalId,
  notes: text,
})

function openedLoan(call: Call, status: Loan['status']) {
  const sent = call.read(z.object({ id, version: number }))
  const loan = loansOf(call.company).get(sent.id, 'العقد غير موجود.')
  expectCurrent(sent.version, loan.version)
  if (loan.status !== status) throw conflict('حالة العقد لا تسمح بهذه العملية.')
  return loan
}

export const loanCommands = {
  /** The contract alone; money moves when it is funded. */
  create(call: Call) {
    const { company, user } = call
    const { instalments, person_id, ...form } = call.read(loanForm)
    const isEmployee = form.direction === 'employee'
    const party_name = isEmployee ? company.people.get(person_id, 'اختر الموظف.').name : form.party_name
    if (!party_name) throw invalid('اكتب اسم الجهة.')
    const parts = {
      principal: form.principal,
      interest: isEmployee ? 0 : form.interest,
      fees: isEmployee ? 0 : form.fees,
    }
    const upfront_fee = form.direction === 'borrowed' ? form.upfront_fee : 0
    if (upfront_fee >= form.principal) throw invalid('الرسوم المقدمة أكبر من أصل القرض.')
    company.books.account({ treasury: form.treasury_account_id })
    return loansOf(company).add({
      ...form,
      ...parts,
      upfront_fee,
      party_id: person_id,
      party_name,
      branch_id: call.branchFor(form.branch_id),
      status: 'draft',
      version: 1,
      schedule: schedule(parts, instalments, form.first_due),
      schedule_history: [],
      accrued: 0,
      audit: [{ action: 'contract.create', at: timestamp(company.now()), created_by: user.id, details: {} }],
    })
  },

  fund(call: Call) {
    const loan = openedLoan(call, 'draft')
    const isWaiting = vouchersOf(call.company).rows.some(
      ({ status, source }) => status === 'pending' && source?.type === 'loan' && source.id === loan.id,
    )
    if (isWaiting) throw conflict('طلب تمويل العقد بانتظار الاعتماد.')
    makeLoanVoucher(call, loan.id, 'fund', loan.principal)
    record(call.company, loan, 'fund', call.user.id)
    return loan
  },

  pay(call: Call) {
    const loan = openedLoan(call, 'active')
    makeLoanVoucher(call, loan.id, 'pay', call.read(z.object({ amount })).amount)
    record(call.company, loan, 'payment', call.user.id)
    return loan
  },

  /** Books interest as a cost of today although it is paid later. */
  accrue(call: Call) {
    call.need('finance.approve')
    const loan = openedLoan(call, 'active')
    const { amount: interest } = call.read(z.object({ amount }))
    if (loan.direction !== 'borrowed') throw conflict('الاستحقاق للقروض المستلمة فقط.')
    if (interest > remainingParts(loan).interest - loan.accrued) throw conflict('المبلغ أكبر من الفوائد المتبقية.')
    call.company.books.post({
      debit: 'finance_costs',
      credit: 'accrued_expenses',
      amount: interest,
      description: `استحقاق فائدة ${loanNumber(loan)}`,
      branch_id: loan.branch_id,
      source: { type: 'loan_accrual', id: loan.id },
    })
    loan.accrued += interest
    record(call.company, loan, 'accrue', call.user.id, { amount: interest })
    return loan
  },

  /** Spreads what is left over new instalments; what was paid stays as it is. */
  reschedule(call: Call) {
    const loan = openedLoan(call, 'active')
    if (loan.direction === 'employee') throw conflict('سلف الموظفين لا تُعاد جدولتها هنا.')
    const { reason, first_due, instalments } = call.read(
      z.object({
        reason: requiredText('اكتب سبب العملية.'),
        first_due: date,
        instalments: number.pipe(z.int().min(1).max(360)),
      }),
    )
    const remaining = remainingParts(loan)
    loan.schedule_history.push({ version: loan.version, rows: loan.schedule.map(({ paid, ...row }) => row) })
    const paid = loan.schedule
      .filter(({ paid }) => sum(Object.values(paid), (part) => part) > 0)
      .map((instalment) => ({ ...instalment, ...instalment.paid }))
    loan.schedule = [...paid, ...schedule(remaining, instalments, first_due, paid.length + 1)]
    record(call.company, loan, 'reschedule', call.user.id, { reason })
    return loan
  },
}
