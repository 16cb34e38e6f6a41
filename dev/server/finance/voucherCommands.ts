import { z } from 'zod'
import type { Company } from '../company/company'
import type { Call } from '../http/call'
import { amount, date, id, number, optionalId, requiredText, text } from '../http/input'
import { conflict, invalid } from '../http/refusal'
import { expectCurrent } from '../http/revisions'
import { type Category, categoryOf } from './categories'
import { loansOf } from './loans'
import { policyOf } from './policy'
import { makeVoucher, postVoucher, reverseVoucher, type VoucherFields } from './posting'
import { record, type Voucher, vouchersOf } from './vouchers'

const voucherForm = z.looseObject({
  category: text,
  amount,
  party_id: optionalId,
  party_name: text,
  treasury_account_id: optionalId,
  target_account_id: optionalId,
  branch_id: optionalId,
  transaction_date: date,
  notes: text,
})
const intent = z.object({ intent: z.enum(['draft', 'pending', 'post']).default('draft') })

/** Refuses an approval that the company's policy keeps from this user. */
function expectApprover(call: Call, { amount, audit }: Pick<Voucher, 'amount' | 'audit'>) {
  call.need('finance.approve')
  const policy = policyOf(call.company)
  if (policy.separate_approval && (audit[0]?.created_by ?? call.user.id) === call.user.id)
    throw conflict('يعتمد السند مستخدم غير الذي أنشأه.')
  if (amount > policy.approval_limit && !call.can('finance.approve_large'))
    throw conflict('المبلغ يتجاوز حد الاعتماد الممنوح لك.')
}

function partyName(company: Company, { party_type }: Category, partyId: number | null, typed: string) {
  if (party_type === 'customer') return company.customers.get(partyId, 'اختر العميل.').name
  if (party_type === 'supplier') return company.suppliers.get(partyId, 'اختر المورد.').name
  if (party_type === 'employee') return company.people.find(partyId)?.name ?? typed
  return typed
}

/** The fields of a voucher as its form states them. */
function readForm(call: Call, category: Category): VoucherFields {
  const { company } = call
  const form = call.read(voucherForm)
  const own = company.books.treasury.find(form.treasury_account_id)
  if (!own && category.kind !== 'settlement') throw invalid('اختر الصندوق أو المصرف.')
  if (own && !call.sees(own.branch_id)) throw invalid('الحساب المالي خارج نطاق عملك.')
  const { operation, idempotency_key, id, version, ...payload } = call.request.body as Record<string, unknown>
  return {
    kind: category.kind,
    category: category.id,
    category_label: category.label,
    party_type: category.party_type,
    party_id: form.party_id,
    party_name: partyName(company, category, form.party_id, form.party_name),
    amount: form.amount,
    treasury_account_id: category.kind === 'settlement' ? null : form.treasury_account_id,
    target_account_id: category.kind === 'transfer' ? form.target_account_id : null,
    branch_id: call.branchFor(form.branch_id ?? own?.branch_id),
    transaction_date: form.transaction_date,
    notes: form.notes,
    payload,
  }
}

/** The voucher that a command is about, unless it has changed since it was read. */
function openedVoucher(call: Call, ...states: Voucher['status'][]) {
  const sent = call.read(z.object({ id, version: number }))
  const voucher = vouchersOf(call.company).get(sent.id, 'السند غير موجود.')
  expectCurrent(sent.version, voucher.version)
  if (!states.includes(voucher.status)) throw conflict('حالة السند لا تسمح بهذه العملية.')
  return voucher
}

function close(call: Call, voucher: Voucher, status: 'rejected' | 'cancelled') {
  const { reason } = call.read(z.object({ reason: requiredText('اكتب سبب العملية.') }))
  voucher.status = status
  record(call.company, voucher, status === 'rejected' ? 'reject' : 'cancel', call.user.id, { reason })
  return voucher
}

export const voucherCommands = {
  create(call: Call) {
    const category = categoryOf(call.read(voucherForm).category)
    if (category.id === 'apply_credit' || ['loan', 'employee'].includes(category.party_type))
      throw invalid('سبب العملية غير معروف.')
    const fields = readForm(call, category)
    const { intent: wish } = call.read(intent)
    if (wish === 'post') expectApprover(call, { amount: fields.amount, audit: [] })
    return makeVoucher(call.company, call.user.id, fields, wish === 'post' ? 'posted' : wish)
  },

  edit(call: Call) {
    const voucher = openedVoucher(call, 'draft')
    Object.assign(voucher, readForm(call, categoryOf(call.read(voucherForm).category)))
    record(call.company, voucher, 'edit', call.user.id)
    return voucher
  },

  submit(call: Call) {
    const voucher = openedVoucher(call, 'draft')
    voucher.status = 'pending'
    record(call.company, voucher, 'submit', call.user.id)
    return voucher
  },

  approve(call: Call) {
    const voucher = openedVoucher(call, 'draft', 'pending')
    expectApprover(call, voucher)
    postVoucher(call.company, voucher, call.user.id)
    return voucher
  },

  reject: (call: Call) => close(call, openedVoucher(call, 'pending'), 'rejected'),
  cancel: (call: Call) => close(call, openedVoucher(call, 'draft'), 'cancelled'),

  reverse(call: Call) {
    const voucher = openedVoucher(call, 'posted')
    const { reason } = call.read(z.object({ reason: requiredText('اكتب سبب العملية.') }))
    reverseVoucher(call.company, voucher, call.user.id, reason)
    return voucher
  },

  /** Uses up a customer's or supplier's advance; no cash moves, so nobody has to approve it. */
  applyCredit(call: Call) {
    const { party_type } = call.read(z.object({ party_type: z.enum(['customer', 'supplier']) }))
    return makeVoucher(
      call.company,
      call.user.id,
      readForm(call, { ...categoryOf('apply_credit'), party_type }),
      'posted',
    )
  },
}

const CATEGORY_OF_LOAN = {
  borrowed: { fund: 'loan_funding', pay: 'loan_payment' },
  lent: { fund: 'loan_grant', pay: 'loan_collection' },
  employee: { fund: 'employee_advance', pay: 'employee_return' },
} as const

/** The money side of a loan: posted at once by who may approve, else waiting for approval. */
export function makeLoanVoucher(call: Call, loanId: number, step: 'fund' | 'pay', amount: number) {
  const { company } = call
  const loan = loansOf(company).get(loanId)
  const category = categoryOf(CATEGORY_OF_LOAN[loan.direction][step])
  const { transaction_date, treasury_account_id, notes } = call.read(
    z.object({ transaction_date: date, treasury_account_id: optionalId, notes: text }),
  )
  const { principal, interest, fees } = call.request.body as Record<string, unknown>
  const fields: VoucherFields = {
    kind: category.kind,
    category: category.id,
    category_label: category.label,
    party_type: category.party_type,
    party_id: loan.party_id,
    party_name: loan.party_name,
    amount,
    treasury_account_id: treasury_account_id ?? loan.treasury_account_id,
    target_account_id: null,
    branch_id: loan.branch_id,
    transaction_date,
    notes,
    payload: step === 'pay' ? { principal, interest, fees } : {},
  }
  const mayPost = call.can('finance.approve')
  if (mayPost) expectApprover(call, { amount, audit: [] })
  return makeVoucher(call.company, call.user.id, fields, mayPost ? 'posted' : 'pending', { type: 'loan', id: loan.id })
}
