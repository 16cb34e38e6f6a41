import type { Company } from '../company/company'
import { sum } from '../company/lists'
import type { Customer } from '../company/records'
import { isLive, paidOn, planTotal, totalOf } from '../company/sales'
import { businessDate } from '../company/time'
import { voucherNumber, vouchersOf } from '../finance/vouchers'

export interface Movement {
  kind: 'voucher' | 'invoice_payment' | 'debt_payment' | 'debt_origin'
  id: number
  /** YYYY-MM-DD */
  date: string
  description: string
  document: string
  amount: number
  /** What went through a cash box or account; 0 for settlements. */
  cash: number | null
  debt_change: number
  advance_change: number
  invoice_id: number | null
  plan_id: number | null
  voucher_id: number | null
  status: string
  note: string | null
}

const blank = { invoice_id: null, plan_id: null, voucher_id: null, status: 'posted', note: null, advance_change: 0 }

function collected(company: Company, customer: Customer): Movement[] {
  const vouchers = vouchersOf(company).rows.filter(
    ({ party_type, party_id, status }) =>
      party_type === 'customer' && party_id === customer.id && (status === 'posted' || status === 'reversed'),
  )
  const orders = company.orders.rows.filter((order) => order.customer_id === customer.id)
  return [
    ...vouchers.map((voucher): Movement => {
      const sign = voucher.kind === 'receipt' ? 1 : voucher.kind === 'payment' ? -1 : 0
      return {
        ...blank,
        kind: 'voucher',
        id: voucher.id,
        date: voucher.transaction_date,
        description:
          voucher.source?.type === 'reversal_auto' ? `عكس ${voucher.category_label}` : voucher.category_label,
        document: voucherNumber(voucher),
        amount: voucher.amount,
        cash: sign * voucher.amount,
        debt_change: voucher.debt_change,
        advance_change: voucher.advance_change,
        voucher_id: voucher.id,
        status: voucher.status,
        note: voucher.notes || null,
      }
    }),
    // A voucher's share of an invoice is part of the voucher.
    ...orders.flatMap((order) =>
      order.payments
        .filter((payment) => payment.voucher_id === null)
        .map(
          (payment): Movement => ({
            ...blank,
            kind: 'invoice_payment',
            id: payment.id,
            date: businessDate(payment.at),
            description: 'تسديد فاتورة',
            document: `فاتورة #${order.id}`,
            amount: payment.amount,
            cash: payment.treasury_account_id ? payment.amount : 0,
            debt_change: -payment.amount,
            invoice_id: order.id,
          }),
        ),
    ),
  ]
}

/** Where the customer's debts come from, and what took them away other than money. */
function origins(company: Company, customer: Customer): Movement[] {
  const rows: Omit<Movement, 'kind' | 'id' | 'status' | 'note' | 'voucher_id'>[] = []
  for (const order of company.orders.rows) {
    if (order.customer_id !== customer.id || order.is_stock_locked) continue
    const [total, paid] = [totalOf(order), paidOn(order)]
    const document = { document: `فاتورة #${order.id}`, cash: 0, invoice_id: order.id, plan_id: null }
    rows.push({
      ...document,
      date: businessDate(order.created_at),
      description: 'فاتورة بيع',
      amount: total,
      debt_change: total,
      advance_change: 0,
    })
    if (isLive(order)) continue
    rows.push({
      ...document,
      date: businessDate(order.history.at(-1)?.at ?? order.created_at),
      description: order.status === 'راجع' ? 'إرجاع فاتورة' : 'إلغاء فاتورة',
      amount: total,
      debt_change: paid - total,
      advance_change: paid,
    })
  }
  for (const plan of company.plans.rows)
    if (plan.customer_id === customer.id && plan.invoice_id === null)
      rows.push({
        date: businessDate(plan.created_at),
        description: 'دين سابق',
        document: plan.reference,
        amount: planTotal(plan),
        cash: 0,
        debt_change: planTotal(plan),
        advance_change: 0,
        invoice_id: null,
        plan_id: plan.id,
      })
  return rows.map((row, index) => ({ ...blank, ...row, kind: 'debt_origin', id: index + 1 }))
}

const byDate = (a: Movement, b: Movement) => (a.date < b.date ? -1 : a.date > b.date ? 1 : 0)

/** What the customer paid or was paid, newest first. */
export const collections = (company: Company, customer: Customer) => collected(company, customer).sort(byDate).reverse()

/** Debts, payments and returns in the order of their days, with the balance at the end of each day. */
export function accountHistory(company: Company, customer: Customer, from: string, to: string) {
  const movements = [...origins(company, customer), ...collected(company, customer)].sort(byDate)
  let [debt, advance] = [0, 0]
  const rows = movements.map((movement, index) => {
    debt += movement.debt_change
    advance += movement.advance_change
    const isLastOfDay = movements[index + 1]?.date !== movement.date
    return {
      ...movement,
      net_change: movement.debt_change - movement.advance_change,
      debt_balance: isLastOfDay ? debt : null,
      advance_balance: isLastOfDay ? advance : null,
      net_balance: isLastOfDay ? debt - advance : null,
    }
  })
  const before = rows.filter((row) => from && row.date < from)
  const shown = rows.filter((row) => (!from || row.date >= from) && (!to || row.date <= to))
  const net = (list: typeof rows) => sum(list, (row) => row.net_change)
  return {
    rows: shown,
    /** The whole history's sum; equal to the present debt when nothing is missing. */
    debt,
    advance,
    opening_net: net(before),
    closing_net: net(before) + net(shown),
    debits: sum(shown, (row) => Math.max(0, row.net_change)),
    credits: sum(shown, (row) => Math.max(0, -row.net_change)),
  }
}
