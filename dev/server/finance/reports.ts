/*
 * Computes the finance reports from the books and the finance tables on each call and stores
 * nothing. The trial balance and the cash flow walk the journal entries of a period. The
 * operational reports are picked by name from a table of builders, which all return rows of one
 * shape so that filtering and totalling are shared. For these the period only selects finished
 * rows by their date: ages, statuses and remaining amounts describe the present, not the end of
 * the period.
 */
import { DAY_MS } from '../../../shared/baghdadTime'
import type { Entry } from '../company/books'
import type { Company } from '../company/company'
import { sum } from '../company/lists'
import { standingPlans } from '../company/sales'
import { businessDate } from '../company/time'
import type { Call } from '../http/call'
import { loanNumber, loansOf, remainingOn } from './loans'
import { openDocuments } from './parties'
import { differenceOf, statementsOf } from './reconciliation'
import { openingReview } from './settings'

/**
 * Both days belong to the period, and an empty one leaves that side open.
 */
interface Period {
  from: string
  to: string
}
export const periodOf = ({ query }: Pick<Call, 'query'>): Period => ({
  from: query.text('date_from'),
  to: query.text('date_to'),
})

const entriesIn = ({ books }: Company, { from, to }: Period): Entry[] =>
  books.entries.filter(({ date }) => (!from || date >= from) && (!to || date <= to))

export function trialBalance(company: Company, period: Period) {
  // Every account starts at zero and collects only the entries of the period, so the balances are
  // movements within it; nothing is carried over from before its first day.
  const moved = new Map(company.books.accounts.rows.map(({ id }) => [id, { debit: 0, credit: 0 }]))
  for (const { debit_id, credit_id, amount } of entriesIn(company, period)) {
    const [debited, credited] = [moved.get(debit_id), moved.get(credit_id)]
    // An account that isn't in the table is skipped. If that happens to just one side of an entry,
    // total debit and credit drift apart and balanced becomes false.
    if (debited) debited.debit += amount
    if (credited) credited.credit += amount
  }
  const rows = company.books.accounts.rows.flatMap(({ id, code, name, type }) => {
    const { debit, credit } = moved.get(id) ?? { debit: 0, credit: 0 }
    // Assets and expenses grow on the debit side, the other types on the credit side. A debit of
    // 700 and a credit of 200 give an asset 500 but a liability -500. Accounts that didn't move at
    // all get no row.
    const isDebitSide = type === 'asset' || type === 'expense'
    return debit || credit
      ? [{ id, code, name, type, debit, credit, balance: isDebitSide ? debit - credit : credit - debit }]
      : []
  })
  const balanceOf = (type: string) =>
    sum(
      rows.filter((row) => row.type === type),
      (row) => row.balance,
    )
  const [revenue, expenses] = [balanceOf('revenue'), balanceOf('expense')]
  const debit = sum(rows, (row) => row.debit)
  const credit = sum(rows, (row) => row.credit)
  return {
    rows: rows.sort((a, b) => (a.code < b.code ? -1 : 1)),
    debit,
    credit,
    revenue,
    expenses,
    profit: revenue - expenses,
    assets: balanceOf('asset'),
    liabilities: balanceOf('liability'),
    equity: balanceOf('equity'),
    balanced: debit === credit,
    opening_migration_complete: openingReview(company).isComplete,
  }
}

/** What came into and left the cash boxes, banks and wallets; transfers between them don't count. */
export function cashFlow(company: Company, period: Period) {
  const { books } = company
  // Entries refer to ledger accounts, so the treasury accounts are collected by ledger_id and not
  // by their own id.
  const cash = new Set(books.treasury.rows.map((account) => account.ledger_id))
  const financing = new Set(
    (['capital', 'drawings', 'opening', 'loans_received', 'loans_granted'] as const).map(
      (key) => books.account(key).id,
    ),
  )
  const investing = books.account('fixed_assets').id
  const activities = Object.fromEntries(
    ['operating', 'investing', 'financing'].map((name) => [name, { in: 0, out: 0, net: 0 }]),
  )
  for (const { debit_id, credit_id, amount } of entriesIn(company, period)) {
    // Equal answers mean that both sides are cash, a transfer, or that neither is. In both cases
    // the total of cash stays the same.
    if (cash.has(debit_id) === cash.has(credit_id)) continue
    const isIn = cash.has(debit_id)
    // The side that isn't cash decides the activity. Cash debited against capital is financing
    // money in; fixed assets debited against cash are investing money out. Whatever is in neither
    // group counts as operating.
    const other = isIn ? credit_id : debit_id
    const activity = activities[financing.has(other) ? 'financing' : other === investing ? 'investing' : 'operating']
    if (!activity) continue
    activity[isIn ? 'in' : 'out'] += amount
    activity.net += isIn ? amount : -amount
  }
  return { activities, net: sum(Object.values(activities), (activity) => activity.net) }
}

interface ReportRow {
  id: string
  name: string
  reference: string
  date: string
  age: number
  amount: number
  status: string
  source_type: string
  source_id: number | null
}

/**
 * Whole days from the date to the current business day. Five days ago gives 5, while today and any
 * later date give 0, so a zero age doesn't tell the two apart.
 */
const ageIn = (company: Company, date: string) =>
  Math.max(0, Math.round((Date.parse(businessDate(company.now())) - Date.parse(date)) / DAY_MS))

const aging = (company: Company, party: 'customer' | 'supplier'): ReportRow[] =>
  openDocuments(company, party).map(({ type, id, party_id, number, date, remaining }) => {
    // The limits belong to the lower group: 30 days is still in the first, 31 to 90 in the second,
    // and 91 opens the third.
    const age = ageIn(company, date)
    return {
      id: `${type}-${id}`,
      name: (party === 'customer' ? company.customers : company.suppliers).get(party_id).name,
      reference: number,
      date,
      age,
      amount: remaining,
      status: age > 90 ? 'أكثر من 90 يوماً' : age > 30 ? '31 إلى 90 يوماً' : 'حتى 30 يوماً',
      source_type: type,
      source_id: id,
    }
  })

function instalments(company: Company): ReportRow[] {
  const customers = standingPlans(company).flatMap((plan) =>
    plan.installments
      .filter((instalment) => instalment.paid < instalment.total)
      .map(({ id, number, date, total, paid }) => ({
        id: `instalment-${id}`,
        name: company.customers.get(plan.customer_id).name,
        reference: `خطة ${plan.id} — قسط ${number}`,
        date,
        amount: total - paid,
        source_type: 'customer_debt',
        source_id: plan.id,
      })),
  )
  // Only active loans contribute, and an instalment drops out once nothing remains on it.
  const loans = loansOf(company).rows.flatMap((loan) =>
    loan.schedule
      .filter((instalment) => loan.status === 'active' && remainingOn(instalment) > 0)
      .map((instalment) => ({
        id: `loan-${loan.id}-${instalment.number}`,
        name: loan.party_name,
        reference: `${loanNumber(loan)} — قسط ${instalment.number}`,
        date: instalment.due_date,
        amount: remainingOn(instalment),
        source_type: 'loan',
        source_id: loan.id,
      })),
  )
  return [...customers, ...loans]
    .map((row) => {
      // An instalment due today has age 0 and still counts as upcoming; it is late from the next
      // day on.
      const age = ageIn(company, row.date)
      return { ...row, age, status: age > 0 ? `متأخر ${age} يوماً` : 'قادم' }
    })
    .sort((a, b) => (a.date < b.date ? -1 : 1))
}

const employeeAdvances = (company: Company): ReportRow[] =>
  loansOf(company)
    .rows.filter((loan) => loan.direction === 'employee' && loan.status === 'active')
    .map((loan) => ({
      id: `loan-${loan.id}`,
      name: loan.party_name,
      reference: loanNumber(loan),
      date: loan.starts_on,
      age: ageIn(company, loan.starts_on),
      amount: sum(loan.schedule, remainingOn),
      status: 'فعال',
      source_type: 'loan',
      source_id: loan.id,
    }))

/**
 * The status looks at the lines alone, so a statement whose lines are all matched can still show a
 * difference here. The statement's own view calls it matched only when the difference is zero too.
 */
const reconciliationDifferences = (company: Company): ReportRow[] =>
  statementsOf(company).rows.map((statement) => ({
    id: `statement-${statement.id}`,
    name: company.books.treasury.get(statement.treasury_account_id).name,
    reference: `كشف #${statement.id}`,
    date: statement.ends_on,
    age: ageIn(company, statement.ends_on),
    amount: differenceOf(statement),
    status: statement.lines.every((line) => line.ledger_key) ? 'مطابق' : 'غير مكتمل',
    source_type: 'reconciliation',
    source_id: statement.id,
  }))

/**
 * The keys are the names by which reports are requested. A new report needs an entry here and a
 * builder that returns the common rows.
 */
const OPERATIONAL: Record<string, { title: string; note: string; rows: (company: Company) => ReportRow[] }> = {
  'customer-aging': {
    title: 'أعمار ديون العملاء',
    note: 'حسب تاريخ المستند',
    rows: (company) => aging(company, 'customer'),
  },
  'supplier-aging': {
    title: 'أعمار ديون الموردين',
    note: 'حسب تاريخ المستند',
    rows: (company) => aging(company, 'supplier'),
  },
  instalments: { title: 'الأقساط القادمة والمتأخرة', note: 'أقساط العملاء والقروض', rows: instalments },
  'employee-advances': { title: 'سلف الموظفين', note: 'المتبقي على كل سلفة', rows: employeeAdvances },
  'reconciliation-differences': {
    title: 'التسويات والفروقات',
    note: 'فرق كل كشف عن حركاته',
    rows: reconciliationDifferences,
  },
}

export function operationalReport(company: Company, name: string, { from, to }: Period) {
  const report = OPERATIONAL[name]
  if (!report) throw new Error(`no report ${name}`)
  // The total is summed from these filtered rows, so it agrees with what is listed.
  const rows = report.rows(company).filter(({ date }) => (!from || date >= from) && (!to || date <= to))
  return {
    rows,
    total: sum(rows, (row) => row.amount),
    title: report.title,
    as_of: businessDate(company.now()),
    note: report.note,
  }
}
