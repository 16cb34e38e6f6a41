/*
 * Fills a company with sample vouchers and loans, dated backwards from the current business day so
 * that they look recent whenever it runs. Two helpers supply the defaults, and the calls after
 * them state only what differs. A loan is always added before its vouchers, because they carry its
 * id as their source.
 */
import { addDays } from '../../../shared/baghdadTime'
import type { Company } from '../company/company'
import { owedOn } from '../company/sales'
import { addMonths, businessDate, timestamp } from '../company/time'
import { categoryOf } from './categories'
import { type Loan, loansOf, schedule } from './loans'
import { makeVoucher, type VoucherFields } from './posting'

const ACCOUNTANT = 5
const BANK = 4

/** Some vouchers and loans in every state, so that the finance window has something to show. */
export function seedFinance(company: Company) {
  const today = businessDate(company.now())
  // The overrides are spread last, so a caller can replace any default, the account or the payload
  // included.
  const voucher = (id: string, amount: number, daysAgo: number, more: Partial<VoucherFields>): VoucherFields => {
    const { kind, label, party_type } = categoryOf(id)
    return {
      kind,
      category: id,
      category_label: label,
      party_type,
      party_id: null,
      party_name: '',
      amount,
      treasury_account_id: BANK,
      target_account_id: null,
      branch_id: 1,
      transaction_date: addDays(today, -daysAgo),
      notes: '',
      payload: { category: id, amount: String(amount) },
      ...more,
    }
  }
  const add = (
    ...[fields, status, source]: [VoucherFields, 'draft' | 'pending' | 'posted', { type: string; id: number }?]
  ) => makeVoucher(company, ACCOUNTANT, fields, status, source)

  add(voucher('owner_capital', 20_000_000, 40, { party_name: 'المالك' }), 'posted')
  // The order must owe more than the two payments of 25,000 together, so neither exceeds the debt.
  // When no such order or customer is found, both are left out.
  const order = company.orders.rows.find((order) => owedOn(order) > 50_000)
  const customer = company.customers.find(order?.customer_id)
  if (customer) {
    const party = { party_id: customer.id, party_name: customer.name }
    add(voucher('customer_payment', 25_000, 6, party), 'posted')
    add(voucher('customer_payment', 25_000, 0, party), 'draft')
  }
  add(voucher('transfer', 1_000_000, 4, { target_account_id: 1, notes: 'تغذية الصندوق' }), 'posted')
  add(voucher('fixed_asset', 1_750_000, 12, { party_name: 'رفوف عرض' }), 'posted')
  add(voucher('expense', 450_000, 1, { party_name: 'صيانة المولدة' }), 'pending')
  add(voucher('owner_drawing', 1_500_000, 2, { party_name: 'المالك' }), 'pending')

  const loan = (
    direction: Loan['direction'],
    party_name: string,
    principal: number,
    count: number,
    monthsAgo: number,
  ) => {
    const starts_on = addMonths(today, -monthsAgo)
    // A tenth of the principal: 12,000,000 gives 1,200,000. The total of 13,200,000 over 12
    // instalments is 1,100,000, the amount used for the bank loan's payments below.
    const interest = direction === 'borrowed' ? principal / 10 : 0
    const parts = { principal, interest, fees: 0 }
    // The loan goes straight into the table as a draft, with its first instalment due one month
    // after the start.
    return loansOf(company).add({
      ...parts,
      direction,
      party_id:
        direction === 'employee'
          ? (company.people.rows.find((person) => person.name === party_name)?.id ?? null)
          : null,
      party_name,
      branch_id: 1,
      upfront_fee: 0,
      treasury_account_id: BANK,
      first_due: addMonths(starts_on, 1),
      starts_on,
      status: 'draft',
      version: 1,
      notes: '',
      schedule: schedule(parts, count, addMonths(starts_on, 1)),
      schedule_history: [],
      accrued: 0,
      audit: [{ action: 'contract.create', at: timestamp(company.now()), created_by: ACCOUNTANT, details: {} }],
    })
  }
  const bankLoan = loan('borrowed', 'مصرف التنمية', 12_000_000, 12, 3)
  const source = { type: 'loan', id: bankLoan.id }
  add(voucher('loan_funding', 12_000_000, 80, { party_name: bankLoan.party_name }), 'posted', source)
  for (const daysAgo of [50, 20])
    add(voucher('loan_payment', 1_100_000, daysAgo, { party_name: bankLoan.party_name }), 'posted', source)
  // The helper finds the employee's id by name, so the name is read from the people table instead
  // of being written out. A name that isn't found would leave party_id null.
  const advance = loan('employee', company.people.get(2).name, 600_000, 6, 1)
  const party = { party_id: advance.party_id, party_name: advance.party_name }
  add(voucher('employee_advance', 600_000, 28, party), 'posted', { type: 'loan', id: advance.id })
  // This loan gets no voucher, so it remains an example of a draft.
  loan('lent', 'مكتب الواحة للتجارة', 3_000_000, 3, 0)
}
