/*
 * Answers questions about customers and suppliers: who they are, what they owe or are owed, and
 * what makes up the balance. Searches turn typed text into ids, tools for one party load it by id,
 * and the summaries go through the whole company. Sums are taken before the rows are cut to the
 * limit, so a total can be larger than what the listed rows add up to. The tools at the end tie
 * each function to the permission and the parameters that it needs.
 */
import { DAY_MS } from '../../../shared/baghdadTime'
import type { Company } from '../company/company'
import { groupBy, search, sum } from '../company/lists'
import { supplierBalance } from '../company/purchasing'
import type { Customer, Supplier } from '../company/records'
import { standingPlans } from '../company/sales'
import { businessDate } from '../company/time'
import { accountHistory } from '../customers/customerStatement'
import { debtsOf } from '../customers/customers'
import type { Call } from '../http/call'
import { supplierDetails } from '../purchases/suppliers'
import { BUCKETS, customerFigures } from '../reports/sales'
import { type Arguments, list, periodOf, type Tool } from './tool'

const findCustomers = (company: Company, typed: string) =>
  search(company.customers.rows, typed, ({ name, phone, phone2 }) => `${name} ${phone} ${phone2}`)

/**
 * The default builds the debt lookup anew on each call. That is fine for one customer; whoever
 * describes many passes one lookup for all of them. The id is given twice because the tools for
 * one customer ask for it as customer_id.
 */
function describe(company: Company, customer: Customer, debtOf = debtsOf(company)) {
  const { id, name, phone, city, address } = customer
  const { debt: balance_due, overdue } = debtOf(id)
  return { id, customer_id: id, name, phone, city, address, balance_due, overdue }
}

const customerOf = ({ company }: Call, { customer_id }: Arguments) =>
  company.customers.get(customer_id, 'العميل غير موجود.')

/**
 * Whole days from the date to today's business date: from the 7th to the 10th is 3. A date still
 * to come gives 0, not a negative age.
 */
const ageOf = (company: Company, date: string) =>
  Math.max(0, Math.round((Date.parse(businessDate(company.now())) - Date.parse(date)) / DAY_MS))

function overdueInstalments({ company }: Call, given: Arguments) {
  const today = businessDate(company.now())
  // An instalment due today isn't late yet, and one paid in part stays in with its rest: 100 with
  // 40 paid leaves 60. The dates are compared as text, which needs the year first and fixed
  // widths.
  const rows = standingPlans(company).flatMap((plan) =>
    plan.installments
      .filter((instalment) => instalment.date < today && instalment.paid < instalment.total)
      .map((instalment) => ({
        customer_id: plan.customer_id,
        customer: company.customers.get(plan.customer_id).name,
        due_date: instalment.date,
        days_late: ageOf(company, instalment.date),
        remaining: instalment.total - instalment.paid,
      })),
  )
  // Has to come before list, which keeps the first rows: the latest payers would otherwise be cut
  // off by chance.
  rows.sort((a, b) => b.days_late - a.days_late)
  // The amount covers every overdue instalment, also those beyond the limit.
  return { amount: sum(rows, (row) => row.remaining), ...list(rows, given) }
}

function duplicateCustomers({ company }: Call, { limit = 10 }: Arguments) {
  // Customers without a phone would otherwise form one large group of "duplicates".
  const groups = [...groupBy(company.customers.rows, (customer) => customer.phone)].filter(
    ([phone, customers]) => phone && customers.length > 1,
  )
  // The limit counts phones, not customers: two phones with three customers each give six rows at
  // a limit of 2. The count of groups is taken before the cut.
  return {
    groups_count: groups.length,
    rows: groups
      .slice(0, limit)
      .flatMap(([phone, customers]) => customers.map(({ id, name }) => ({ customer_id: id, name, phone }))),
  }
}

function receivables({ company }: Call, given: Arguments) {
  // One lookup serves all customers; without it describe would build one for each of them.
  const debtOf = debtsOf(company)
  const debtors = company.customers.rows
    .map((customer) => describe(company, customer, debtOf))
    .filter((customer) => customer.balance_due > 0)
    .sort((a, b) => b.balance_due - a.balance_due)
  // Customers who owe nothing are already filtered out, so a balance below zero doesn't lower the
  // total. The count that list adds equals customers_with_debt.
  return {
    total_receivables: sum(debtors, (customer) => customer.balance_due),
    customers_with_debt: debtors.length,
    overdue: sum(debtors, (customer) => customer.overdue),
    ...list(debtors, given),
  }
}

function receivablesAging(call: Call, given: Arguments) {
  // The period is opened to both sides: as text, every date with a four-digit year lies between ''
  // and '9999'. periodOf is still needed for the branch and the employee; its own dates are
  // overwritten.
  const {
    open,
    owed,
    receivables: total,
  } = customerFigures(call.company, { ...periodOf(call, {}), from: '', to: '9999' })
  // Follows the order of BUCKETS and keeps empty ones, with a count of 0, so the answer has the
  // same groups each time.
  const buckets = BUCKETS.map(([key, label]) => {
    const rows = owed.filter((row) => row.bucket === key)
    return { label, count: rows.length, amount: sum(rows, (row) => row.remaining) }
  })
  // Only the invoices are cut to the limit; the buckets and the count of open invoices cover
  // everything.
  const { rows } = list(open, given)
  return { total, open_invoices: open.length, receivables: buckets, oldest_open_invoices: rows }
}

const findSuppliers = (company: Company, typed: string) =>
  search(company.suppliers.rows, typed, ({ name, phone }) => `${name} ${phone}`)

/**
 * As with customers, the id is repeated under the parameter's name, so a row of the search can be
 * passed on to the tools for one supplier.
 */
const describeSupplier = (company: Company, supplier: Supplier) => ({
  id: supplier.id,
  supplier_id: supplier.id,
  name: supplier.name,
  phone: supplier.phone,
  balance_due: supplierBalance(company, supplier),
})

const supplierOf = ({ company }: Call, { supplier_id }: Arguments) =>
  company.suppliers.get(supplier_id, 'المورد غير موجود.')

function payables({ company }: Call, given: Arguments) {
  const owed = company.suppliers.rows
    .map((supplier) => describeSupplier(company, supplier))
    .filter((supplier) => supplier.balance_due > 0)
    .sort((a, b) => b.balance_due - a.balance_due)
  // Sums up suppliers with a positive balance only, before the limit cuts the list.
  return { supplier_debts: sum(owed, (supplier) => supplier.balance_due), ...list(owed, given) }
}

function supplierStatement(call: Call, given: Arguments) {
  const supplier = supplierOf(call, given)
  const { purchases, payments } = supplierDetails(call, supplier)
  // Invoices and payments are brought into one list by their shared label and date. An invoice has
  // an amount and a rest, a payment only what was paid. The newest come first, so the limit drops
  // the oldest.
  const rows = [
    ...purchases.map(({ id, invoice_no, date, grand_total, remaining_total }) => ({
      supplier_id: supplier.id,
      purchase_id: id,
      label: `فاتورة ${invoice_no}`,
      date,
      amount: grand_total,
      remaining: remaining_total,
    })),
    ...payments.map(({ date, amount }) => ({ supplier_id: supplier.id, label: 'دفعة', date, paid: amount })),
  ].sort((a, b) => (a.date < b.date ? 1 : -1))
  return { ...describeSupplier(call.company, supplier), ...list(rows, given) }
}

export const partyTools: readonly Tool[] = [
  {
    name: 'search_customer',
    description: 'يبحث عن العملاء بالاسم أو الهاتف ويعيد أرقامهم.',
    needs: 'manage_customers',
    takes: ['query!', 'limit'],
    run: ({ company }, given) => {
      const debtOf = debtsOf(company)
      // Cut first and described afterwards, so balances are looked up only for the rows that are
      // returned; count still tells how many matched.
      const { count, rows } = list(findCustomers(company, given.query ?? ''), given)
      return { count, rows: rows.map((customer) => describe(company, customer, debtOf)) }
    },
  },
  {
    name: 'get_customer',
    description: 'ملف عميل: الهاتف والعنوان والرصيد.',
    needs: 'manage_customers',
    takes: ['customer_id!'],
    run: (call, given) => describe(call.company, customerOf(call, given)),
  },
  {
    name: 'get_customer_balance',
    description: 'المبلغ المستحق على عميل والمتأخر منه.',
    needs: 'manage_customers',
    takes: ['customer_id!'],
    // Leaves out phone, city and address, which the question about a balance doesn't need.
    run: (call, given) => {
      const { id, customer_id, name, balance_due, overdue } = describe(call.company, customerOf(call, given))
      return { id, customer_id, name, balance_due, overdue }
    },
  },
  {
    name: 'get_customer_statement',
    description: 'حركات حساب عميل: الفواتير والدفعات والرصيد.',
    needs: 'manage_customers',
    takes: ['customer_id!', 'date_from', 'date_to', 'limit'],
    run: (call, given) => {
      const customer = customerOf(call, given)
      const { rows } = accountHistory(call.company, customer, given.date_from ?? '', given.date_to ?? '')
      // Reversed before the cut, so the limit keeps the end of the history. Missing dates were
      // passed on as empty text.
      const found = list(rows.toReversed(), given)
      const { name, balance_due } = describe(call.company, customer)
      // balance_due comes from describe, which isn't given the dates, so it stays the whole debt
      // even when the rows cover a short period. The later rows key replaces the one spread from
      // found.
      return {
        customer_id: customer.id,
        name,
        balance_due,
        ...found,
        rows: found.rows.map(({ date, description, amount, net_balance, invoice_id }) => ({
          customer_id: customer.id,
          date,
          label: description,
          amount,
          balance: net_balance,
          invoice_id,
        })),
      }
    },
  },
  {
    name: 'get_receivables_summary',
    description: 'مجموع ديون العملاء وأكثرهم ديناً.',
    needs: 'manage_customers',
    takes: ['limit'],
    run: receivables,
  },
  {
    name: 'get_receivables_aging',
    description: 'أعمار ديون العملاء وأقدم الفواتير المفتوحة.',
    needs: 'manage_customers',
    takes: ['limit'],
    run: receivablesAging,
  },
  {
    name: 'get_overdue_installments',
    description: 'أقساط العملاء المتأخرة عن موعدها.',
    needs: 'manage_customers',
    takes: ['limit'],
    run: overdueInstalments,
  },
  {
    name: 'get_duplicate_customers',
    description: 'أرقام الهواتف المسجلة لأكثر من عميل.',
    needs: 'manage_customers',
    takes: ['limit'],
    run: duplicateCustomers,
  },
  {
    name: 'search_supplier',
    description: 'يبحث عن الموردين بالاسم أو الهاتف ويعيد أرقامهم.',
    needs: 'can_manage_suppliers',
    takes: ['query!', 'limit'],
    run: ({ company }, given) => {
      const { count, rows } = list(findSuppliers(company, given.query ?? ''), given)
      return { count, rows: rows.map((supplier) => describeSupplier(company, supplier)) }
    },
  },
  {
    name: 'get_supplier_balance',
    description: 'المبلغ المستحق لمورد.',
    needs: 'can_manage_suppliers',
    takes: ['supplier_id!'],
    run: (call, given) => describeSupplier(call.company, supplierOf(call, given)),
  },
  {
    name: 'get_supplier_statement',
    description: 'فواتير ودفعات مورد.',
    needs: 'can_manage_suppliers',
    takes: ['supplier_id!', 'limit'],
    run: supplierStatement,
  },
  {
    name: 'get_payables_summary',
    description: 'مجموع المستحق للموردين وأكثرهم استحقاقاً.',
    needs: 'can_manage_suppliers',
    takes: ['limit'],
    run: payables,
  },
]
