import { z } from 'zod'
import type { AccountKey } from '../company/books'
import { type Company, partOf } from '../company/company'
import type { Call } from '../http/call'
import { id, number, optionalId, requiredText } from '../http/input'
import { conflict } from '../http/refusal'
import { expectCurrent, revisionOf } from '../http/revisions'
import { figures } from './figures'
import { type Policy, policyOf } from './policy'
import { vouchersOf } from './vouchers'

/** The check with which a company starts its books: do they open with what it really has? */
export const openingReview = partOf(() => ({ isComplete: true }))

export function settings({ company }: Call) {
  const { books } = company
  return {
    policy: policyOf(company),
    mappings: [
      ...books.mappings.map(({ key, account }) => ({
        key,
        account_id: account.id,
        name: account.name,
        type: account.type,
      })),
      ...books.treasury.rows.map(({ id, name, ledger_id }) => {
        return { key: `treasury:${id}`, account_id: ledger_id, name, type: 'asset' }
      }),
    ],
    chart: books.accounts.rows.map(({ id, name, code, type }) => ({ id, name, code, type })),
  }
}

export function saveSettings(call: Call) {
  const { company } = call
  const policy = policyOf(company)
  const policyKeys = Object.keys(policy) as [keyof Policy]
  const movements = company.books.mappings.map((mapping) => mapping.key) as [AccountKey]
  const sent = call.read(
    z.object({
      policy: z.partialRecord(z.enum(policyKeys), z.union([z.boolean(), number])),
      mappings: z.array(z.object({ key: z.enum(movements, 'لا يمكن تغيير هذا الربط.'), account_id: id })),
    }),
  )
  company.books.remap(sent.mappings)
  Object.assign(policy, sent.policy)
  company.books.allowNegative = policy.allow_negative
  return settings(call)
}

export function createAccount(call: Call) {
  const { company } = call
  const { name, account_type, branch_id } = call.read(
    z.object({
      name: requiredText('اكتب اسم الحساب.'),
      account_type: z.enum(['bank', 'cash', 'wallet']),
      branch_id: optionalId,
    }),
  )
  if (company.books.treasury.rows.some((account) => account.name === name)) throw conflict('يوجد حساب بنفس الاسم.')
  return company.books.addTreasury({
    name,
    type: account_type,
    branch_id: call.branchFor(branch_id),
    is_default: false,
  })
}

const period = z.object({
  year: number.pipe(z.int().min(2000).max(2100)),
  month: number.pipe(z.int().min(1).max(12)),
  reason: requiredText('اكتب سبب العملية.'),
})

const monthOf = ({ year, month }: z.infer<typeof period>) => `${year}-${String(month).padStart(2, '0')}`

export function closePeriod(call: Call) {
  const { company } = call
  const month = monthOf(call.read(period))
  const waiting = vouchersOf(company).rows.filter(
    (voucher) => voucher.status === 'pending' && voucher.transaction_date.startsWith(month),
  )
  if (waiting.length) throw conflict(`في الفترة ${waiting.length} سند بانتظار الاعتماد.`)
  if (company.books.closedMonths.has(month)) throw conflict('الفترة مقفلة مسبقاً.')
  company.books.closedMonths.add(month)
  return { month }
}

export function reopenPeriod(call: Call) {
  const month = monthOf(call.read(period))
  if (!call.company.books.closedMonths.delete(month)) throw conflict('الفترة مفتوحة.')
  return { month }
}

const openingRows = (company: Company) =>
  figures(company).map(({ key, name, current, target }) => ({
    key,
    name,
    current,
    target,
    difference: target - current,
  }))

export function migration({ company }: Pick<Call, 'company'>) {
  const rows = openingRows(company)
  return {
    hash: revisionOf(rows),
    issues: [],
    complete: openingReview(company).isComplete,
    debt_upgrade_required: false,
    rows,
  }
}

/** Books the differences against the opening balances, once. */
export function applyMigration(call: Call) {
  const { company } = call
  const sent = call.read(z.object({ preview_hash: z.string(), reason: requiredText('اكتب سبب العملية.') }))
  const preview = migration(call)
  if (preview.complete) throw conflict('تم اعتماد الأرصدة الافتتاحية مسبقاً.')
  expectCurrent(sent.preview_hash, preview.hash)
  for (const { account_ids, type, name, target, current } of figures(company)) {
    const ledger = { ledger: account_ids[0] ?? 0 }
    const rises = target > current === (type === 'asset')
    company.books.post({
      debit: rises ? ledger : 'opening',
      credit: rises ? 'opening' : ledger,
      amount: Math.abs(target - current),
      description: `تسوية افتتاحية: ${name}`,
      branch_id: null,
      source: { type: 'opening', id: 1 },
    })
  }
  openingReview(company).isComplete = true
  return migration(call)
}
