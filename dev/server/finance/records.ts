/*
 * Answers the finance window's reads, from voucher and loan lists to account ledgers, parties and
 * notices, and keeps the files attached to vouchers and loans. The voucher, loan and journal lists
 * take one path: rows are narrowed by branch, by the shared query filters and by search text, then
 * cut into pages and shaped for display. Their statistics are summed over the narrowed rows before
 * paging, so turning a page doesn't change them. Account balances come from the books and what is
 * left of a loan from its schedule. Adding an attachment is the only write made here.
 */
import { type Company, partOf } from '../company/company'
import { itemsPage, search, sum } from '../company/lists'
import { supplierBalance } from '../company/purchasing'
import { Table } from '../company/tables'
import { businessDate } from '../company/time'
import type { Call } from '../http/call'
import { invalid } from '../http/refusal'
import { csv } from '../output/csv'
import { CATEGORIES } from './categories'
import { type Loan, loanNumber, loansOf, remainingOn, remainingParts, showLoan } from './loans'
import { advanceOf, openDocuments } from './parties'
import { policyOf } from './policy'
import { VOUCHER_STATES, type Voucher, voucherNumber, vouchersOf } from './vouchers'

interface Attachment {
  id: number
  kind: string
  /**
   * Meaningful only together with kind, because vouchers and loans live in separate tables and the
   * same id can occur in both.
   */
  record_id: number
  filename: string
  mime: string
  data: Uint8Array
}
const attachmentsOf = partOf(() => new Table<Attachment>())

const filesOf = (company: Company, kind: string, recordId: number) =>
  attachmentsOf(company)
    .rows.filter((file) => file.kind === kind && file.record_id === recordId)
    .map(({ id, filename }) => ({ id, filename }))

/** Proofs of a voucher or loan. */
export function attach(call: Call) {
  const { company, request } = call
  const [file] = request.files
  if (!file || !['application/pdf', 'image/png', 'image/jpeg'].includes(file.type))
    throw invalid('اختر PDF أو PNG أو JPEG بحجم لا يتجاوز 8 ميغابايت')
  const kind = call.word('kind')
  // The record is looked up first and its own id is stored, so the file is tied to a row of the
  // table and not just to a number from the request.
  const record = (kind === 'voucher' ? vouchersOf(company) : loansOf(company)).get(call.id())
  const { name: filename, type: mime, data } = file
  const { id } = attachmentsOf(company).add({ kind, record_id: record.id, filename, mime, data })
  return { id, filename }
}

export function attachment(call: Call) {
  const { filename, mime, data } = attachmentsOf(call.company).get(call.id(), 'المرفق غير موجود.')
  // The bytes are turned into base64 text, which grows them by about a third: every 3 bytes become
  // 4 characters.
  return { filename, mime, content: Buffer.from(data).toString('base64') }
}

export function showVoucher({ books }: Company, voucher: Voucher) {
  // These fields are taken out so that the spread below doesn't send them along. The source goes
  // out as two flat fields instead, both null for a voucher that has none.
  const { undo, debt_change, advance_change, source, ...fields } = voucher
  const accountName = (id: number | null) => books.treasury.find(id)?.name
  // An ordinary voucher has no target, so its undefined name is filtered out and one account name
  // remains. A transfer shows both, the paying account first and the arrow pointing to the target
  // when read from right to left.
  const target = accountName(voucher.target_account_id)
  return {
    ...fields,
    number: voucherNumber(voucher),
    account_name: [accountName(voucher.treasury_account_id), target].filter(Boolean).join(' ← '),
    source_type: source?.type ?? null,
    source_id: source?.id ?? null,
  }
}

/** With what only its details show: journal lines and attachments. */
export function voucherDetails(company: Company, voucher: Voucher) {
  const { books } = company
  // The entries of an automatic reversal are booked under the id held in its source, with a type
  // of their own. Looking them up by this voucher's own id would ask for a different voucher's
  // bookings.
  const { source, id } = voucher
  const journal = books.entriesOf(
    source?.type === 'reversal_auto' ? { type: 'voucher_reversal', id: source.id } : { type: 'voucher', id },
  )
  return {
    ...showVoucher(company, voucher),
    attachments: filesOf(company, 'voucher', id),
    journal: journal.map(({ id, number, debit_id, credit_id, amount }) => {
      return {
        id,
        number,
        debit: books.accounts.get(debit_id).name,
        credit: books.accounts.get(credit_id).name,
        amount,
      }
    }),
  }
}

export function loanDetails(company: Company, loan: Loan) {
  // The type is compared along with the id, since a source can also point to other kinds of record
  // whose ids may coincide with the loan's.
  const vouchers = vouchersOf(company).rows.filter(({ source }) => source?.type === 'loan' && source.id === loan.id)
  // The voucher that pays a loan out, such as loan_funding or employee_advance, has the same
  // source but is not a repayment, so the categories are named one by one.
  const isPayment = ({ category }: Voucher) => ['loan_payment', 'loan_collection', 'employee_return'].includes(category)
  // A reversed payment stays in the list and is told apart by its status. Pending vouchers are
  // listed separately whatever their category, and drafts appear in neither list.
  return {
    ...showLoan(company, loan),
    attachments: filesOf(company, 'loan', loan.id),
    payments: vouchers
      .filter((voucher) => isPayment(voucher) && ['posted', 'reversed'].includes(voucher.status))
      .map(({ id, payload, status, transaction_date }) => ({
        voucher_id: id,
        principal: Number(payload.principal),
        interest: Number(payload.interest),
        fees: Number(payload.fees),
        status,
        date: transaction_date,
      })),
    pending_vouchers: vouchers
      .filter((voucher) => voucher.status === 'pending')
      .map((voucher) => ({
        id: voucher.id,
        number: voucherNumber(voucher),
        category: voucher.category_label,
        amount: voucher.amount,
      })),
  }
}

/** The filters that vouchers, loans and journal share. */
function fits(call: Call, record: { date: string; status?: string; account_id?: number | null }) {
  const { query } = call
  // A filter left empty lets every record through, and both dates are inclusive: a range up to
  // 2024-03-31 still holds a record of that day. Dates are compared as text, which works because
  // the year comes first, then month and day.
  const [from, to, status] = [query.text('date_from'), query.text('date_to'), query.text('status')]
  const account = query.number('treasury_account_id')
  return (
    (!from || record.date >= from) &&
    (!to || record.date <= to) &&
    (!status || record.status === status) &&
    (!account || record.account_id === account)
  )
}

/**
 * The list and the export both start here, so the same query gives the same vouchers on screen and
 * in the CSV file. A filter added here reaches both.
 */
function filteredVouchers(call: Call) {
  const kind = call.query.text('kind')
  // The shared filter expects the names date and account_id, so the voucher's own fields are
  // mapped to them. Status already has the expected name and comes with the spread.
  const rows = vouchersOf(call.company).rows.filter(
    (voucher) =>
      (!kind || voucher.kind === kind) &&
      call.sees(voucher.branch_id) &&
      fits(call, { ...voucher, date: voucher.transaction_date, account_id: voucher.treasury_account_id }),
  )
  return search(
    rows,
    call.query.text('q'),
    (voucher) => `${voucherNumber(voucher)} ${voucher.party_name} ${voucher.category_label} ${voucher.notes}`,
  )
}

const newestFirst = {
  // The key is compared as text, so the id is padded to nine digits. Without padding, voucher 9
  // would rank above voucher 10 on the same day; padded, 000000010 ranks above 000000009.
  by: (voucher: Voucher) => `${voucher.transaction_date} ${String(voucher.id).padStart(9, '0')}`,
  descending: true,
}

export function listVouchers(call: Call) {
  const found = filteredVouchers(call)
  // Reversed vouchers count along with posted ones, while drafts and pending vouchers are left
  // out. With 500,000 received and 200,000 paid, the cash flow is 300,000.
  const moved = (kind: Voucher['kind']) =>
    sum(
      found.filter((voucher) => voucher.kind === kind && ['posted', 'reversed'].includes(voucher.status)),
      (voucher) => voucher.amount,
    )
  const [received, paid] = [moved('receipt'), moved('payment')]
  return {
    ...itemsPage(call.query, found, { order: newestFirst, show: (voucher) => showVoucher(call.company, voucher) }),
    stats: {
      received,
      paid,
      cash_flow: received - paid,
      pending: found.filter((voucher) => voucher.status === 'pending').length,
    },
  }
}

export function exportVouchers(call: Call) {
  // The export takes every voucher that passes the filters, without the page cut and the
  // newest-first order of the list.
  const rows = filteredVouchers(call).map((voucher) => {
    const { number, account_name } = showVoucher(call.company, voucher)
    const { transaction_date, party_name, category_label, amount, status } = voucher
    return [number, transaction_date, party_name, category_label, amount, account_name, VOUCHER_STATES[status]]
  })
  // The titles follow the order of the values in each row above; a column added or moved in one
  // place must change in the other.
  const header = ['السند', 'التاريخ', 'الجهة', 'السبب', 'المبلغ', 'الحساب', 'الحالة']
  return { filename: `vouchers-${businessDate(call.company.now())}.csv`, content: csv(call.company, [header, ...rows]) }
}

export function listLoans(call: Call) {
  const { company, query } = call
  const rows = loansOf(company).rows.filter(
    (loan) =>
      call.sees(loan.branch_id) && fits(call, { ...loan, date: loan.starts_on, account_id: loan.treasury_account_id }),
  )
  const found = search(rows, query.text('q'), (loan) => `${loanNumber(loan)} ${loan.party_name}`)
  // The statistics cover active loans only, although the list itself shows loans of every status
  // that the filters allow.
  const active = found.filter((loan) => loan.status === 'active')
  // The first seven characters give year and month, so 2024-03 picks the instalments due from
  // 2024-03-01 to 2024-03-31. Only what remains unpaid on them is added to monthly_due.
  const month = businessDate(company.now()).slice(0, 7)
  // Reversing works in place, but on an array that the filter above has newly made, so the order
  // of the loans table is not disturbed.
  return {
    ...itemsPage(query, found.reverse(), { show: (loan) => showLoan(company, loan) }),
    stats: {
      principal: sum(active, (loan) => loan.principal),
      remaining: sum(active, (loan) => remainingParts(loan).principal),
      monthly_due: sum(
        active.flatMap((loan) => loan.schedule.filter((instalment) => instalment.due_date.startsWith(month))),
        remainingOn,
      ),
      overdue: sum(active, (loan) => showLoan(company, loan).overdue),
    },
  }
}

export function journal(call: Call) {
  const { books } = call.company
  // The query names a treasury account while entries hold ledger account ids, so it is translated
  // before the comparison. An entry belongs to the account when either its debit or its credit
  // side is that ledger account.
  const account = books.treasury.find(call.query.number('treasury_account_id'))?.ledger_id
  // Entries are matched to the account by their two sides and are given no status of their own.
  // The shared filter therefore gets the query's own status and account back, which pass, and only
  // the dates decide there.
  const found = search(
    books.entries.filter(
      (entry) =>
        call.sees(entry.branch_id) &&
        (!account || entry.debit_id === account || entry.credit_id === account) &&
        fits(call, {
          date: entry.date,
          status: call.query.text('status'),
          account_id: call.query.number('treasury_account_id'),
        }),
    ),
    call.query.text('q'),
    (entry) => `${entry.number} ${entry.description}`,
  )
  const { items, total } = itemsPage(call.query, found.reverse(), {
    show: ({ id, number, date, description, debit_id, credit_id, amount }) => ({
      id,
      number,
      date,
      description,
      debit: books.accounts.get(debit_id).name,
      credit: books.accounts.get(credit_id).name,
      amount,
    }),
  })
  return { rows: items, total }
}

/**
 * The cut is made after sorting and keeps the end of the list, so the oldest movements are the
 * ones that fall away.
 */
const LEDGER_LENGTH = 300

/** The latest movements of a cash box, bank account or wallet, newest first. */
export function accountLedger(call: Call) {
  const { books } = call.company
  const { id, name } = books.treasury.get(call.id(), 'الحساب المالي غير موجود.')
  const balance = books.balance({ treasury: id })
  // Starts at today's balance and is walked backwards, which keeps the figures right even when
  // older movements are cut off. With a balance of 900 and latest amounts of 200 and then -50, the
  // rows show 900 and 700, and the one before them 750.
  let balance_after = balance
  const movements = books
    .movements(id)
    // A voucher can carry an earlier day than the one on which it was written.
    .toSorted((one, other) => one.entry.at.localeCompare(other.entry.at))
    .slice(-LEDGER_LENGTH)
    .reverse()
    .map(({ entry, amount }) => {
      // The balance is recorded before the amount is taken off, since it is the balance after this
      // movement. The map relies on the newest-first order made just above.
      const movement = { key: entry.number, date: entry.at, amount, note: entry.description, balance_after }
      balance_after -= amount
      return movement
    })
  return { id, name, balance, movements }
}

/** Customers, suppliers, employees or loans to choose from. */
export function parties({ company, query }: Call) {
  const lists: Record<string, { id: number; name: string; phone?: string }[]> = {
    customer: company.customers.rows,
    supplier: company.suppliers.rows,
    employee: company.people.rows,
    loan: loansOf(company).rows.map((loan) => ({ id: loan.id, name: `${loanNumber(loan)} — ${loan.party_name}` })),
  }
  // A type without a list finds nothing instead of failing. The phone number can be searched for
  // but is not sent back, and at most 30 matches are returned.
  const found = search(lists[query.text('type')] ?? [], query.text('q'), ({ name, phone = '' }) => `${name} ${phone}`)
  return { items: found.slice(0, 30).map(({ id, name }) => ({ id, name })) }
}

export function party(call: Call) {
  const { company } = call
  const party_type = call.word('type') as 'customer' | 'supplier'
  const party_id = call.id()
  // The open documents serve twice: they are the invoices shown, and for a customer the sum of
  // what remains on them is the debt.
  const documents = openDocuments(company, party_type, party_id)
  const supplier = party_type === 'supplier' ? company.suppliers.get(party_id) : undefined
  // A supplier's debt comes from the overall balance and not from the documents, and a balance
  // below zero is shown as 0: -30,000 becomes 0, while 30,000 stays as it is.
  return {
    name: (supplier ?? company.customers.get(party_id)).name,
    movements: vouchersOf(company)
      .rows.filter((voucher) => voucher.party_type === party_type && voucher.party_id === party_id)
      .reverse()
      .map((voucher) => showVoucher(company, voucher)),
    credit: advanceOf(company, { party_type, party_id }),
    debt: supplier ? Math.max(0, supplierBalance(company, supplier)) : sum(documents, (document) => document.remaining),
    invoices: documents.map(({ id, number, remaining, type }) => ({ id, number, remaining, type })),
  }
}

export function meta(call: Call) {
  const { company } = call
  const { books } = company
  const capabilities = [
    'view',
    'create',
    'approve',
    'approve_large',
    'reverse',
    'print',
    'loans',
    'reconcile',
    'ledger',
    'settings',
  ] as const
  // The ids of the asset categories come from their position, so inserting a name before another
  // one renumbers those after it. Accounts and branches are limited to what the caller may see,
  // and inactive branches are dropped.
  return {
    financial_control_available: true,
    cash_shifts_available: true,
    capabilities: Object.fromEntries(capabilities.map((name) => [`finance.${name}`, call.can(`finance.${name}`)])),
    policy: policyOf(company),
    categories: CATEGORIES.map(({ post, ...category }) => category),
    accounts: books.treasury.rows
      .filter((account) => call.sees(account.branch_id))
      .map(({ id, name, type, branch_id }) => ({
        id,
        name,
        type,
        branch_id,
        balance: books.balance({ treasury: id }),
      })),
    branches: company.branches.rows
      .filter((branch) => branch.is_active && call.sees(branch.id))
      .map(({ id, name }) => ({ id, name })),
    asset_categories: ['أثاث ومعدات', 'حاسبات وأجهزة', 'مركبات'].map((name, index) => ({ id: index + 1, name })),
    expenses: { categories: company.expenseCategories },
  }
}

/** What needs somebody's attention today. */
export function notices(call: Call) {
  const { company } = call
  const policy = policyOf(company)
  // The warning days are added in milliseconds before the result is turned into a business date; 7
  // days are 604,800,000 ms.
  const soon = businessDate(company.now().getTime() + policy.due_warning_days * 24 * 3600_000)
  // There is no lower limit on the due date, so instalments already overdue are reported along
  // with those due soon. A loan with no next due date is passed over.
  const loans = loansOf(company)
    .rows.map((loan) => ({ loan, shown: showLoan(company, loan) }))
    .filter(({ loan, shown }) => loan.status === 'active' && shown.next_due && shown.next_due <= soon)
    .map(({ loan, shown }) => ({
      type: 'loan_due',
      source_type: 'loan',
      source_id: loan.id,
      title: `قسط ${loan.party_name}`,
      amount: shown.next_amount,
      date: shown.next_due ?? undefined,
    }))
  // Only a balance strictly below the limit is reported: with a limit of 100,000, an account
  // holding exactly 100,000 gives no notice.
  const low = company.books.treasury.rows
    .map((account) => ({ account, balance: company.books.balance({ treasury: account.id }) }))
    .filter(({ account, balance }) => balance < policy.low_balance && call.sees(account.branch_id))
    .map(({ account, balance }) => ({
      type: 'low_balance',
      source_type: 'account',
      source_id: account.id,
      title: `رصيد منخفض: ${account.name}`,
      amount: balance,
    }))
  const pending = vouchersOf(company)
    .rows.filter((voucher) => voucher.status === 'pending' && call.sees(voucher.branch_id))
    .map((voucher) => ({
      type: 'pending',
      source_type: 'voucher',
      source_id: voucher.id,
      title: `بانتظار الاعتماد: ${voucher.category_label}`,
      amount: voucher.amount,
      date: voucher.transaction_date,
    }))
  return { items: [...pending, ...loans, ...low] }
}
