import type { Company } from '../company'
import { sum } from '../lists'
import { quantityOf } from './products'
import { supplierBalance } from './purchasing'
import { owedOn, planPaid, planTotal } from './sales'

/**
 * Where the journal and the records disagree, as `[booked, counted]` by name; nothing when all is well. For tests: a
 * write that moves goods, money or debts has to keep this empty.
 */
export function differences(company: Company) {
  const { books } = company
  const debts = company.plans.rows.filter((plan) => plan.invoice_id === null)
  const figures: Record<string, [booked: number, counted: number]> = {
    'debits and credits': [sum(books.accounts.rows, (account) => account.balance), 0],
    customers: [
      books.balance('receivables'),
      sum(company.orders.rows, owedOn) + sum(debts, (plan) => planTotal(plan) - planPaid(plan)),
    ],
    'customer advances': [books.balance('customer_advances'), sum(company.customers.rows, ({ advance }) => advance)],
    suppliers: [
      books.balance('payables'),
      sum(company.suppliers.rows, (supplier) => supplierBalance(company, supplier)),
    ],
    stock: [
      books.balance('inventory'),
      sum(company.products.rows, (product) => quantityOf(product, null) * product.buy_price),
    ],
  }
  return Object.fromEntries(Object.entries(figures).filter(([, [booked, counted]]) => booked !== counted))
}
