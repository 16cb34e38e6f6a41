import { z } from 'zod'
import type { Company } from '../company/company'
import { itemsPage, search, sum } from '../company/lists'
import type { Customer } from '../company/records'
import { owedOn, paidOn, paymentStatusOf, planPaid, planTotal, standingPlans, totalOf } from '../company/sales'
import { businessDate, timestamp } from '../company/time'
import { openDocuments } from '../finance/parties'
import type { Call } from '../http/call'
import { id, key, requiredText, text } from '../http/input'
import { invalid } from '../http/refusal'
import { expectCurrent, revisionOf } from '../http/revisions'
import type { Group } from '../http/router'
import { csv } from '../output/csv'
import { dinars, type PrintedDocument, printPage } from '../output/printPage'
import { accountHistory, collections, type Movement } from './customerStatement'
import { createDebt, debtDraft, plan, planDraft, repartition, reschedulePlan, scheduleInvoice } from './instalments'

const BASE = '/api/v1/desktop/customers'

export const customers: Group = {
  data: {
    [`GET ${BASE}`]: ['manage_customers', list],
    [`GET ${BASE}/{customer}`]: ['manage_customers', (call) => show(call.company, customerOf(call))],
    [`GET ${BASE}/{customer}/history`]: ['manage_customers', history],
    [`GET ${BASE}/{customer}/transactions`]: ['manage_customers', transactions],
    [`GET ${BASE}/{customer}/transactions/export`]: ['manage_customers', exportTransactions],
    [`GET ${BASE}/{customer}/account-history`]: ['manage_customers', statement],
    [`GET ${BASE}/{customer}/account-history/export`]: ['manage_customers', exportStatement],
    [`GET ${BASE}/{customer}/debts`]: ['manage_customers', debtDraft],
    [`GET ${BASE}/{customer}/invoices/{invoice}/schedule`]: ['manage_customers', planDraft],
    [`GET ${BASE}/{customer}/plans/{plan}`]: ['manage_customers', plan],
    [`POST ${BASE}/commands`]: ['manage_customers', save],
    [`POST ${BASE}/{customer}/debts`]: ['manage_customers', createDebt],
    [`POST ${BASE}/{customer}/invoices/{invoice}/schedule`]: ['manage_customers', scheduleInvoice],
    [`POST ${BASE}/{customer}/plans/{plan}/repartition`]: ['manage_customers', repartition],
    [`POST ${BASE}/{customer}/plans/{plan}/schedule`]: ['manage_customers', reschedulePlan],
  },
  raw: {
    [`GET ${BASE}/{customer}/statement/print`]: ['manage_customers', printReceivables],
    [`GET ${BASE}/{customer}/transactions/print`]: ['manage_customers', printTransactions],
    [`GET ${BASE}/{customer}/account-history/print`]: ['manage_customers', printStatement],
  },
}

const customerOf = (call: Call) => call.company.customers.get(call.id('customer'), 'العميل غير موجود.')

/** What every customer owes, and how much of it is past its day, in one pass over orders and plans. */
export function debtsOf(company: Company) {
  const debts = new Map<number, { debt: number; overdue: number }>()
  const add = (customerId: number, debt: number, overdue: number) => {
    const known = debts.get(customerId) ?? { debt: 0, overdue: 0 }
    debts.set(customerId, { debt: known.debt + debt, overdue: known.overdue + overdue })
  }
  for (const order of company.orders.rows) add(order.customer_id, owedOn(order), 0)
  const today = businessDate(company.now())
  for (const plan of standingPlans(company)) {
    const late = plan.installments.filter((instalment) => instalment.date < today)
    const overdue = sum(late, (instalment) => instalment.total - instalment.paid)
    add(plan.customer_id, plan.invoice_id === null ? planTotal(plan) - planPaid(plan) : 0, overdue)
  }
  return (customerId: number) => debts.get(customerId) ?? { debt: 0, overdue: 0 }
}

function show(company: Company, customer: Customer, debtOf = debtsOf(company)) {
  const { advance, blacklisted, ...fields } = customer
  return { ...fields, ...debtOf(customer.id), revision: revisionOf(fields) }
}

function list(call: Call) {
  const { company, query } = call
  const debtOf = debtsOf(company)
  const isIn: Record<string, (customer: Customer) => boolean> = {
    debt: (customer) => debtOf(customer.id).debt > 0,
    overdue: (customer) => debtOf(customer.id).overdue > 0,
    settled: (customer) => debtOf(customer.id).debt === 0,
  }
  const { rows } = company.customers
  const found = search(
    rows.filter(isIn[query.text('tab')] ?? (() => true)),
    query.text('q'),
    ({ name, phone, phone2 }) => `${name} ${phone} ${phone2}`,
  )
  return {
    ...itemsPage(query, found.reverse(), { show: (customer) => show(company, customer, debtOf) }),
    as_of: timestamp(company.now()),
    stats: debtStats(company, debtOf),
  }
}

export function debtStats({ customers }: Company, debtOf: ReturnType<typeof debtsOf>) {
  const debts = customers.rows.map((customer) => debtOf(customer.id))
  return {
    customers: debts.length,
    debt: sum(debts, ({ debt }) => debt),
    overdue: sum(debts, ({ overdue }) => overdue),
    debtors: debts.filter(({ debt }) => debt > 0).length,
  }
}

const phone = text.refine((value) => !value || /^\d{7,20}$/.test(value), 'رقم الهاتف من 7 إلى 20 رقماً.')
const command = z.object({
  operation: z.enum(['create', 'update']),
  idempotency_key: key,
  id: id.optional(),
  revision: z.string().optional(),
  data: z.object({
    name: requiredText('اكتب اسم العميل.').pipe(z.string().max(150)),
    phone,
    phone2: phone,
    city: text,
    address: text,
    notes: text,
  }),
})

function save(call: Call) {
  const { company } = call
  const sent = call.read(command)
  return call.once(sent.idempotency_key, sent, () => {
    if (!sent.data.phone) throw invalid('اكتب رقم الهاتف.')
    if (sent.operation === 'update') {
      const customer = company.customers.get(sent.id, 'العميل غير موجود.')
      expectCurrent(sent.revision, show(company, customer).revision)
      return show(company, Object.assign(customer, sent.data))
    }
    const created_at = timestamp(company.now())
    const fields = { branch_id: null, blacklisted: false, advance: 0, created_at }
    return show(company, company.customers.add({ ...sent.data, ...fields }))
  })
}

function history(call: Call) {
  const { company, query } = call
  const customer = customerOf(call)
  const plans = standingPlans(company).filter((plan) => plan.customer_id === customer.id)
  switch (query.text('kind')) {
    case 'invoices': {
      const orders = company.orders.rows.filter((order) => order.customer_id === customer.id)
      return itemsPage(query, orders.reverse(), {
        show: (order) => ({
          id: order.id,
          number: String(order.id),
          date: order.created_at,
          status: order.status,
          payment_status: paymentStatusOf(order),
          total: totalOf(order),
          paid: paidOn(order),
        }),
      })
    }
    case 'installments': {
      const today = businessDate(company.now())
      const rows = plans.flatMap((plan) => plan.installments.map((instalment) => ({ plan, instalment })))
      return itemsPage(query, rows, {
        show: ({ plan, instalment: { paid, total, ...instalment } }) => ({
          ...instalment,
          plan_id: plan.id,
          invoice_id: plan.invoice_id,
          total,
          paid,
          remaining: total - paid,
          status: paid >= total ? 'paid' : instalment.date < today ? 'overdue' : paid ? 'partial' : 'pending',
        }),
      })
    }
    case 'receivables': {
      const documents = receivables(call)
      return {
        ...itemsPage(query, documents, { show: (document) => document }),
        as_of: timestamp(company.now()),
        summary: {
          total: sum(documents, (document) => document.total),
          paid: sum(documents, (document) => document.paid),
          remaining: sum(documents, (document) => document.remaining),
        },
      }
    }
    default:
      throw invalid('نوع السجل غير معروف.')
  }
}

const receivables = (call: Call) =>
  openDocuments(call.company, 'customer', customerOf(call).id).map(
    ({ type, id, number, branch_id, date, total, remaining }) => ({
      kind: type === 'invoice' ? ('invoice' as const) : ('credit_plan' as const),
      id,
      branch_id,
      invoice_id: type === 'invoice' ? id : null,
      date,
      description: type === 'invoice' ? `فاتورة #${number}` : `دين مستقل #${number}`,
      total,
      paid: total - remaining,
      remaining,
    }),
  )

function summary(call: Call) {
  const customer = customerOf(call)
  const { debt } = debtsOf(call.company)(customer.id)
  const { advance } = customer
  return { debt, advance, net_due: debt - advance, unexplained_documents: 0, unexplained_amount: 0 }
}

function transactions(call: Call) {
  return {
    ...itemsPage(call.query, collections(call.company, customerOf(call)), { show: (movement) => movement }),
    as_of: timestamp(call.company.now()),
    summary: summary(call),
  }
}

const historyOf = (call: Call) =>
  accountHistory(call.company, customerOf(call), call.query.text('date_from'), call.query.text('date_to'))

function statement(call: Call) {
  const { rows, debt, advance, ...balances } = historyOf(call)
  const current = summary(call)
  const unplaced_debt = current.debt - debt
  const unplaced_advance = current.advance - advance
  return {
    ...itemsPage(call.query, rows, { show: (row) => row }),
    as_of: timestamp(call.company.now()),
    summary: { ...current, ...balances },
    coverage: {
      complete: unplaced_debt === 0 && unplaced_advance === 0,
      missing_origins: 0,
      archived_documents: 0,
      malformed_sources: 0,
      undated_movements: 0,
      unplaced_debt,
      unplaced_advance,
      balance_basis: 'day_end',
      date_from: call.query.text('date_from') || null,
      date_to: call.query.text('date_to') || null,
    },
  }
}

const COLUMNS = ['التاريخ', 'الحركة', 'المستند', 'المبلغ', 'تغير الدين', 'تغير المقدم']
const cells = (rows: readonly Movement[]) =>
  rows.map((row) => [row.date, row.description, row.document, row.amount, row.debt_change, row.advance_change])

const exported = (call: Call, name: string, rows: readonly Movement[]) => ({
  filename: `${name}-${customerOf(call).id}-${businessDate(call.company.now())}.csv`,
  content: csv(call.company, [COLUMNS, ...cells(rows)]),
})

function exportTransactions(call: Call) {
  return exported(call, 'customer-transactions', collections(call.company, customerOf(call)))
}

function exportStatement(call: Call) {
  return exported(call, 'customer-history', historyOf(call).rows)
}

function printed(call: Call, title: string, rows: readonly Movement[], facts: PrintedDocument['facts'] = []) {
  const { debt, advance } = summary(call)
  const { name, phone } = customerOf(call)
  return printPage(call.company, {
    title: `${title} — ${name}`,
    facts: [['الهاتف', phone], ...facts],
    table: { columns: COLUMNS, rows: cells(rows) },
    totals: [
      ['الدين الحالي', dinars(debt)],
      ['الرصيد المقدم', dinars(advance)],
    ],
  })
}

function printTransactions(call: Call) {
  return printed(call, 'حركات التحصيل', collections(call.company, customerOf(call)))
}

function printStatement(call: Call) {
  const { rows, opening_net, closing_net } = historyOf(call)
  return printed(call, 'كشف الحساب التاريخي', rows, [
    ['من', call.query.text('date_from')],
    ['إلى', call.query.text('date_to')],
    ['الرصيد أول الفترة', dinars(opening_net)],
    ['الرصيد آخر الفترة', dinars(closing_net)],
  ])
}

function printReceivables(call: Call) {
  const documents = receivables(call)
  return printPage(call.company, {
    title: `كشف المستحقات — ${customerOf(call).name}`,
    facts: [['الهاتف', customerOf(call).phone]],
    table: {
      columns: ['المستند', 'التاريخ', 'القيمة', 'المدفوع', 'المتبقي'],
      rows: documents.map((row) => [row.description, row.date, row.total, row.paid, row.remaining]),
    },
    totals: [['المجموع', dinars(sum(documents, (document) => document.remaining))]],
  })
}
