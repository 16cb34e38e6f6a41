import type { Company } from '../company/company'
import { businessDate, timestamp } from '../company/time'
import { conflict } from '../http/refusal'
import { categoryOf } from './categories'
import { expectFunds, record, type Voucher, voucherNumber, vouchersOf } from './vouchers'

/** What a voucher says; the rest follows from what becomes of it. */
export type VoucherFields = Pick<
  Voucher,
  | 'kind'
  | 'category'
  | 'category_label'
  | 'party_type'
  | 'party_id'
  | 'party_name'
  | 'amount'
  | 'treasury_account_id'
  | 'target_account_id'
  | 'branch_id'
  | 'transaction_date'
  | 'notes'
  | 'payload'
>

/** Adds a voucher and, when asked to, posts it; one that can't be posted is not kept either. */
export function makeVoucher(
  company: Company,
  userId: number,
  fields: VoucherFields,
  status: 'draft' | 'pending' | 'posted',
  source: Voucher['source'] = null,
) {
  const vouchers = vouchersOf(company)
  const voucher = vouchers.add({
    ...fields,
    status: status === 'posted' ? 'draft' : status,
    version: 1,
    source,
    reversal_id: null,
    allocations: [],
    audit: [{ action: 'create', at: timestamp(company.now()), created_by: userId, details: {} }],
    debt_change: 0,
    advance_change: 0,
  })
  if (status !== 'posted') return voucher
  try {
    postVoucher(company, voucher, userId)
  } catch (refusal) {
    vouchers.remove(voucher.id)
    throw refusal
  }
  return voucher
}

/** Gives a draft or requested voucher its effect. */
export function postVoucher(company: Company, voucher: Voucher, userId: number) {
  company.books.expectOpen(voucher.transaction_date)
  voucher.undo = categoryOf(voucher.category).post(company, voucher)
  voucher.status = 'posted'
  record(company, voucher, 'post', userId)
}

/** Takes a posted voucher back by an opposite one; both stay on record. */
export function reverseVoucher(company: Company, voucher: Voucher, userId: number, reason: string) {
  if (voucher.status !== 'posted' || voucher.source?.type === 'reversal_auto') throw conflict('لا يمكن عكس هذا السند.')
  const today = businessDate(company.now())
  company.books.expectOpen(today)
  if (voucher.kind === 'receipt') expectFunds(company, voucher)
  voucher.undo?.()
  company.books.reverse({ type: 'voucher', id: voucher.id }, `عكس ${voucherNumber(voucher)}`)

  const { id, undo, ...original } = voucher
  const reversal = vouchersOf(company).add({
    ...original,
    kind: voucher.kind === 'receipt' ? 'payment' : voucher.kind === 'payment' ? 'receipt' : voucher.kind,
    transaction_date: today,
    version: 1,
    notes: reason,
    source: { type: 'reversal_auto', id },
    allocations: voucher.allocations.map((entry) => ({ ...entry, before: entry.after, after: entry.before })),
    audit: [{ action: 'reverse', at: timestamp(company.now()), created_by: userId, details: { reason } }],
    payload: {},
    debt_change: 0 - voucher.debt_change,
    advance_change: 0 - voucher.advance_change,
  })
  voucher.status = 'reversed'
  voucher.reversal_id = reversal.id
  record(company, voucher, 'reverse', userId, { reason })
}
