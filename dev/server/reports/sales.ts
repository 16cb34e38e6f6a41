/*
 * Works out the sales, invoice, employee and customer sections, and the sales figures that the
 * profit statement builds on. Two sources run side by side: orders, dated by the day they were
 * made, give counts, discounts and debts, while bookings from the books, dated by their entry,
 * give revenue, cost and returns. A later return thus changes the revenue of its own day and not
 * that of the invoice. Functions that take a Call read the query, hide profit from those who may
 * not see it and cut the rows into pages.
 */
import { DAY_MS } from '../../../shared/baghdadTime'
import type { Company } from '../company/company'
import { groupBy, rowsPage, search, sum } from '../company/lists'
import type { Order } from '../company/records'
import { isLive, owedOn, paidOn, planPaid, planTotal, subtotalOf, totalOf } from '../company/sales'
import { businessDate } from '../company/time'
import { allCommissions } from '../hr/commissions'
import type { Call } from '../http/call'
import { before, changePct, isIn, type Scope, seriesKey } from './scope'

/** Page of a report: rows, and the counts beside them. */
export function paged<Row, Shown>(call: Call, found: readonly Row[], show: (row: Row) => Shown) {
  // Everything besides the rows goes into pagination, which printed reports use to find the
  // remaining pages.
  const { rows, ...pagination } = rowsPage(call.query, found, { show })
  return { rows, pagination }
}

/**
 * A scope without a branch or employee leaves that side open; with both set, an order must match
 * both.
 */
const belongs = ({ branchId, employeeId }: Scope, order: Order) =>
  (!branchId || order.branch_id === branchId) && (!employeeId || order.user_id === employeeId)

/**
 * Goes by the business day on which the order was made; later payments or returns do not move it
 * to another period.
 */
export const ordersIn = (company: Company, scope: Scope) =>
  company.orders.rows.filter((order) => belongs(scope, order) && isIn(scope, businessDate(order.created_at)))

/**
 * The common test for what counts as a sale in the figures drawn from orders. Invoice counts leave
 * it out on purpose of showing cancelled and returned ones too.
 */
export const isSold = (order: Order) => isLive(order) && !order.is_stock_locked

const STATES = {
  paid: 'مدفوعة',
  partial: 'جزئية',
  credit: 'آجلة',
  cancelled: 'ملغاة',
  returned: 'مرتجعة',
} as const
type State = keyof typeof STATES

/**
 * Returned and cancelled come first, because such orders may still carry payments. Otherwise, of a
 * total of 100, 100 paid is 'paid', 40 is 'partial' and 0 is 'credit'. An order with a total of 0
 * and no payment is 'credit' as well, since 'paid' asks for some money.
 */
function stateOf(order: Order): State {
  if (order.status === 'راجع') return 'returned'
  if (order.status === 'ملغي') return 'cancelled'
  const paid = paidOn(order)
  return paid >= totalOf(order) && paid > 0 ? 'paid' : paid > 0 ? 'partial' : 'credit'
}

/**
 * No payment means credit, even if the rest of the order is settled later and the answer changes.
 * Cash needs every payment to have gone to a cash account; a mix, or an account that is not found,
 * counts as bank.
 */
function saleType(company: Company, order: Order) {
  const accounts = order.payments.map((payment) => company.books.treasury.find(payment.treasury_account_id)?.type)
  if (!accounts.length) return 'credit'
  return accounts.every((type) => type === 'cash') ? 'cash' : 'bank'
}

function invoiceRow(company: Company, order: Order) {
  return {
    id: order.id,
    date: order.created_at,
    customer_id: order.customer_id,
    customer: company.customers.get(order.customer_id).name,
    employee_id: order.user_id,
    employee: company.userName(order.user_id),
    branch: company.branches.get(order.branch_id).name,
    gross: subtotalOf(order),
    discount: order.discount,
    total: totalOf(order),
    paid: paidOn(order),
    remaining: owedOn(order),
    sale_type: saleType(company, order),
    status: order.status,
    state: STATES[stateOf(order)],
  }
}

/** What a booking added to the sales or, when goods came back, took off them. */
interface SalesBooking {
  date: string
  amount: number
  /**
   * Signed like the amount: positive when goods left, negative when they came back.
   */
  cost: number
  /** None behind a sale to a supplier. */
  order: Order | undefined
}

/** The sales as they stand in the books: a return counts on the day when it was made, not on that of its invoice. */
function salesBookings(company: Company, scope: Scope): SalesBooking[] {
  const { books, orders } = company
  const [sales, costs] = [books.account('sales').id, books.account('cost_of_sales').id]
  const found: SalesBooking[] = []
  for (const { date, amount, debit_id, credit_id, branch_id, source } of books.entries) {
    if (!isIn(scope, date) || (scope.branchId && branch_id !== scope.branchId)) continue
    // A sale credits the sales account and a return debits it. The cost account below works the
    // other way round, so a sale of 100 with a cost of 60 gives +100 and +60.
    const sold = credit_id === sales ? amount : debit_id === sales ? -amount : 0
    const cost = debit_id === costs ? amount : credit_id === costs ? -amount : 0
    // An entry that touches one of the two accounts is enough. Revenue and cost in separate
    // entries make two bookings, one of them with an amount of 0, so the number of bookings is not
    // the number of sales.
    if (!sold && !cost) continue
    const order = source?.type.startsWith('invoice') ? orders.find(source.id) : undefined
    // With an employee chosen, bookings without an order drop out, because nobody can be named for
    // them.
    if (!scope.employeeId || order?.user_id === scope.employeeId) found.push({ date, amount: sold, cost, order })
  }
  return found
}

const amountOf = (bookings: readonly SalesBooking[]) => sum(bookings, (booking) => booking.amount)
const costOf = (bookings: readonly SalesBooking[]) => sum(bookings, (booking) => booking.cost)
/** An order that was only changed is taken back and booked again: no return. */
const returnedIn = (bookings: readonly SalesBooking[]) =>
  bookings.filter(({ amount, order }) => amount < 0 && !(order && isLive(order)))

export function salesFigures(company: Company, scope: Scope) {
  const bookings = salesBookings(company, scope)
  // Orders made in the period, whereas bookings also include returns of older invoices. The count
  // and average come from here and need not match net.
  const sold = ordersIn(company, scope).filter(isSold)
  const returned = returnedIn(bookings)
  const net = amountOf(bookings)
  // Adding 0 turns the -0 of a period without returns into a plain 0.
  const returns = -amountOf(returned) + 0
  const discounts = sum(sold, (order) => order.discount)
  // Gross is built backwards from the net: 900 net, 100 returned and 50 discount give 1050. The
  // change reads the earlier bookings directly; asking salesFigures() for them would call itself
  // without end.
  return {
    gross: net + returns + discounts,
    net,
    invoices: sold.length,
    items: sum(sold, (order) => sum(order.items, (item) => item.quantity)),
    average: sold.length ? Math.round(sum(sold, totalOf) / sold.length) : 0,
    discounts,
    returns,
    returns_count: returned.length,
    cost: costOf(bookings),
    change_pct: changePct(net, amountOf(salesBookings(company, before(scope)))),
  }
}

/** The sales of each day, month… in their order. */
export function salesSeries(company: Company, scope: Scope, grain: string) {
  // Returns lower the amount of their day and can make it negative, but they do not count as
  // sales; neither do bookings of cost alone. Days without bookings are missing.
  return [...groupBy(salesBookings(company, scope), ({ date }) => seriesKey(date, grain))]
    .map(([key, bookings]) => ({
      key,
      count: bookings.filter(({ amount }) => amount > 0).length,
      amount: amountOf(bookings),
    }))
    .sort((a, b) => (a.key < b.key ? -1 : 1))
}

const PAYMENTS: Record<string, string> = { cash: 'نقدي', credit: 'آجل', bank: 'بنك' }

export function salesBy(company: Company, scope: Scope, by: string) {
  if (['day', 'week', 'month'].includes(by))
    return salesSeries(company, scope, by).map((row) => ({ ...row, label: row.key }))
  const rows = new Map<string, { label: string; count: number; amount: number }>()
  // Keys become text, so a number and its text form share a row. Each call adds to the count and
  // amount gathered so far.
  const add = (key: string | number, label: string, count: number, amount: number) => {
    const row = rows.get(String(key)) ?? { label, count: 0, amount: 0 }
    rows.set(String(key), { label, count: row.count + count, amount: row.amount + amount })
  }
  // Products are known only from the lines of orders, so this branch uses quantity times price
  // before any order discount and leaves returned orders out. Its sum can differ from net, and
  // count means pieces here, not sales.
  if (by === 'product' || by === 'category') {
    for (const order of ordersIn(company, scope).filter(isSold))
      for (const { product_id, quantity, price } of order.items) {
        const { name, category } = company.products.get(product_id)
        if (by === 'product') add(product_id, name, quantity, quantity * price)
        else add(category, category || 'بدون تصنيف', quantity, quantity * price)
      }
  } else
    for (const { order, amount } of salesBookings(company, scope)) {
      // Cost bookings carry no revenue and would only add empty rows.
      if (!amount) continue
      const count = amount > 0 ? 1 : 0
      // Comes before the groupings by employee, branch, customer and payment, as these all read
      // the order.
      if (!order) add('other', 'مبيعات للموردين', count, amount)
      else if (by === 'employee') add(order.user_id, company.userName(order.user_id), count, amount)
      else if (by === 'branch') add(order.branch_id, company.branches.get(order.branch_id).name, count, amount)
      else if (by === 'customer') add(order.customer_id, company.customers.get(order.customer_id).name, count, amount)
      else {
        // Any other grouping ends up here, by way of payment. It follows the payments the order
        // has now, not those at the time of booking.
        const type = saleType(company, order)
        add(type, PAYMENTS[type] ?? type, count, amount)
      }
    }
  return [...rows].map(([key, row]) => ({ key, ...row })).sort((a, b) => b.amount - a.amount)
}

export function sales(call: Call, scope: Scope) {
  const { company, query } = call
  // Cost is taken out so that spreading the figures cannot reveal it; it returns as cogs only with
  // the right to see it. The null values drop out in print.
  const { cost, ...figures } = salesFigures(company, scope)
  const seesProfit = call.can('view_financial')
  const by = query.text('by') || 'day'
  // filter() has made a new array, so reversing it leaves the company's orders in their order.
  const found = ordersIn(company, scope).filter(isSold).reverse()
  return {
    metrics: {
      ...figures,
      cogs: seesProfit ? cost : null,
      gross_profit: seesProfit ? figures.net - cost : null,
    },
    breakdown: { by, rows: salesBy(company, scope, by).slice(0, 200) },
    ...paged(call, found, (order) => invoiceRow(company, order)),
  }
}

export function invoiceFigures(company: Company, scope: Scope) {
  const orders = ordersIn(company, scope)
  // Each order has exactly one state, so the five counts add up to total.
  const count = (state: State) => orders.filter((order) => stateOf(order) === state).length
  return {
    paid: count('paid'),
    partial: count('partial'),
    credit: count('credit'),
    cancelled: count('cancelled'),
    returned: count('returned'),
    total: orders.length,
    amount: sum(orders.filter(isSold), totalOf),
    outstanding: sum(orders, owedOn),
  }
}

export function invoices(call: Call, scope: Scope) {
  const { company, query } = call
  const state = query.text('state') || 'all'
  // The state narrows the list alone; the metrics still cover all orders of the period. A state
  // that does not exist gives an empty list.
  const found = ordersIn(company, scope)
    .filter((order) => state === 'all' || stateOf(order) === state)
    .reverse()
  return {
    state,
    metrics: invoiceFigures(company, scope),
    ...paged(call, found, (order) => invoiceRow(company, order)),
  }
}

/** What came in for orders in the period, whenever they were made. */
export function collectionsIn(company: Company, scope: Scope, orders = company.orders.rows) {
  // Goes through all orders, because an old invoice may be paid in this period; each payment is
  // judged by its own day.
  return sum(orders, (order) =>
    belongs(scope, order)
      ? sum(order.payments, (payment) => (isIn(scope, businessDate(payment.at)) ? payment.amount : 0))
      : 0,
  )
}

export function sellers(company: Company, scope: Scope) {
  // Commissions by user id. People without a user and void commissions are passed over.
  const paid = new Map<number, number>()
  for (const commission of allCommissions(company)) {
    const { employee_id } = company.people.get(commission.person_id)
    if (employee_id && commission.status !== 'void' && isIn(scope, businessDate(commission.date)))
      paid.set(employee_id, (paid.get(employee_id) ?? 0) + commission.amount)
  }
  // Sales to suppliers have no seller. After this filter the order is there, so the 0 in the
  // grouping below only satisfies the types.
  const byOrder = salesBookings(company, scope).filter(({ order }) => order)
  // Only sellers with a booking in the period get a row; a commission or a collection alone does
  // not create one.
  return [...groupBy(byOrder, ({ order }) => order?.user_id ?? 0)].map(([employee_id, bookings]) => {
    // Orders are read again for each seller, with the scope narrowed to that person but the same
    // branch and period.
    const sold = ordersIn(company, { ...scope, employeeId: employee_id }).filter(isSold)
    return {
      employee_id,
      name: company.userName(employee_id),
      orders: sold.length,
      sales: amountOf(bookings),
      average: sold.length ? Math.round(sum(sold, totalOf) / sold.length) : 0,
      collections: collectionsIn(
        company,
        scope,
        company.orders.rows.filter((order) => order.user_id === employee_id),
      ),
      discounts: sum(sold, (order) => order.discount),
      returns: -amountOf(returnedIn(bookings)) + 0,
      profit: amountOf(bookings) - costOf(bookings),
      commission: paid.get(employee_id) ?? 0,
    }
  })
}

export function employees(call: Call, scope: Scope) {
  const show_profit = call.can('view_financial')
  const asked = call.query.text('sort')
  // Sorting by profit is open only to those who may see it, since the order of the rows would give
  // it away. Other words fall back to sales.
  const sort = ['collections', 'orders', ...(show_profit ? ['profit'] : [])].includes(asked) ? asked : 'sales'
  const rows = sellers(call.company, scope).sort(
    (a, b) => Number(b[sort as keyof typeof b]) - Number(a[sort as keyof typeof a]),
  )
  const total = (field: 'sales' | 'orders' | 'collections' | 'discounts' | 'commission') =>
    sum(rows, (row) => row[field])
  return {
    sort,
    show_profit,
    rows: rows.map((row) => ({ ...row, profit: show_profit ? row.profit : null })),
    totals: {
      sales: total('sales'),
      orders: total('orders'),
      collections: total('collections'),
      discounts: total('discounts'),
      commission: total('commission'),
    },
  }
}

/**
 * Each number is the highest count of days that still fits. The list must stay in rising order,
 * because the first match wins: 45 days pass 0 and 30 and land in '31-60'. Infinity catches all
 * the rest.
 */
export const BUCKETS = [
  ['today', 'اليوم', 0],
  ['1-30', '1 إلى 30 يوماً', 30],
  ['31-60', '31 إلى 60 يوماً', 60],
  ['61-90', '61 إلى 90 يوماً', 90],
  ['90+', 'أكثر من 90 يوماً', Number.POSITIVE_INFINITY],
] as const

/** A debt falls due on its own day. */
function owedBy(company: Company, customer_id: number, created_at: string, amounts: { total: number; paid: number }) {
  const { name, phone } = company.customers.get(customer_id)
  const due_date = businessDate(created_at)
  // Both sides are whole business days, so the time of day plays no part. An invoice made today
  // gives 0 and falls into 'today', one from yesterday gives 1 and falls into '1-30'.
  const days_overdue = Math.round((Date.parse(businessDate(company.now())) - Date.parse(due_date)) / DAY_MS)
  return {
    customer_id,
    customer: name,
    phone,
    ...amounts,
    remaining: amounts.total - amounts.paid,
    due_date,
    days_overdue,
    bucket: BUCKETS.find(([, , days]) => days_overdue <= days)?.[0] ?? '',
  }
}

/** The oldest first. */
const openInvoices = (company: Company, scope: Scope) =>
  company.orders.rows
    .filter((order) => belongs(scope, order) && owedOn(order) > 0)
    .map((order) => ({
      invoice_id: order.id,
      ...owedBy(company, order.customer_id, order.created_at, { total: totalOf(order), paid: paidOn(order) }),
    }))

/** Debts without an invoice: they are of a branch, and no employee has sold them. */
const olderDebts = (company: Company, { branchId, employeeId }: Scope) =>
  company.plans.rows
    .filter((plan) => plan.invoice_id === null && !employeeId && (!branchId || plan.branch_id === branchId))
    .map((plan) => owedBy(company, plan.customer_id, plan.created_at, { total: planTotal(plan), paid: planPaid(plan) }))
    .filter(({ remaining }) => remaining > 0)

export function customerFigures(company: Company, scope: Scope) {
  // Debts are counted as they stand now and whatever their age; the period of the scope does not
  // limit them.
  const open = openInvoices(company, scope)
  // Plans tied to an invoice are not among the older debts, since their invoice already stands in
  // open; this keeps a debt from counting twice.
  const owed = [...open, ...olderDebts(company, scope)]
  const debtors = [...groupBy(owed, (row) => row.customer_id)]
    .map(([customer_id, rows]) => ({
      customer_id,
      name: rows[0]?.customer ?? '',
      amount: sum(rows, (row) => row.remaining),
    }))
    .sort((a, b) => b.amount - a.amount)
  return {
    open,
    owed,
    debtors,
    credit_sales: sum(ordersIn(company, scope), owedOn),
    collections: collectionsIn(company, scope),
    receivables: sum(owed, (row) => row.remaining),
  }
}

function customerRows(company: Company, scope: Scope) {
  // Takes all orders with something left to pay, outside the period and branch too, so debt is the
  // customer's whole invoice debt while the other columns follow the scope.
  const debts = groupBy(
    company.orders.rows.filter((order) => owedOn(order) > 0),
    (order) => order.customer_id,
  )
  // A customer who bought nothing in the period has no row here, even with an open debt.
  return [...groupBy(ordersIn(company, scope).filter(isSold), (order) => order.customer_id)].map(
    ([customer_id, orders]) => {
      const { name, phone } = company.customers.get(customer_id)
      return {
        customer_id,
        name,
        phone,
        orders: orders.length,
        purchases: sum(orders, totalOf),
        paid: sum(orders, paidOn),
        debt: sum(debts.get(customer_id) ?? [], owedOn),
        last_purchase: businessDate(orders.at(-1)?.created_at ?? company.now()),
      }
    },
  )
}

export function customers(call: Call, scope: Scope) {
  const { company, query } = call
  // Any other word opens the list of customers.
  const tab = query.text('tab') === 'debts' ? 'debts' : 'customers'
  const { open, owed, credit_sales, collections, receivables } = customerFigures(company, scope)
  // Overdue is what remains after today's bucket: with 500 owed and 120 of it from today, 380 is
  // overdue.
  const remaining = (bucket: string) =>
    sum(
      owed.filter((row) => row.bucket === bucket),
      (row) => row.remaining,
    )
  // The search narrows only the rows; metrics and aging keep covering everyone in the scope. The
  // debts tab lists open invoices, so debts without an invoice show up in the sums but not as
  // rows.
  const typed = query.text('search')
  return {
    tab,
    metrics: {
      credit_sales,
      collections,
      receivables,
      due_today: remaining('today'),
      overdue: receivables - remaining('today'),
      not_due: 0,
      open_invoices: open.length,
    },
    aging: BUCKETS.map(([key, label]) => ({ key, label, amount: remaining(key) })),
    ...(tab === 'debts'
      ? paged(
          call,
          search(open, typed, (row) => `${row.customer} ${row.phone}`),
          (row) => row,
        )
      : paged(
          call,
          search(customerRows(company, scope), typed, (row) => `${row.name} ${row.phone}`).sort(
            (a, b) => b.purchases - a.purchases,
          ),
          (row) => row,
        )),
  }
}
