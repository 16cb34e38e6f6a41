import { conflict, invalid } from '../http/refusal'
import type { Source } from './books'
import type { Company } from './company'
import { sum } from './lists'
import { moveStock, optionOf, optionQuantity } from './products'
import type { CreditPlan, Order, OrderItem, OrderPayment } from './records'
import { timestamp } from './time'

export const subtotalOf = (order: Order) => sum(order.items, (item) => item.quantity * item.price)
export const totalOf = (order: Order) => subtotalOf(order) - order.discount
export const paidOn = (order: Order) => sum(order.payments, (payment) => payment.amount)

/** Neither returned nor cancelled. */
export const isLive = (order: Order) => order.status !== 'راجع' && order.status !== 'ملغي'

/** What the customer still owes for it. */
export const owedOn = (order: Order) =>
  isLive(order) && !order.is_stock_locked ? Math.max(0, totalOf(order) - paidOn(order)) : 0

export function paymentStatusOf(order: Order) {
  if (!isLive(order)) return order.status
  const paid = paidOn(order)
  if (paid >= totalOf(order) && paid > 0) return 'مسدد'
  return paid > 0 ? 'جزئي' : 'غير مسدد'
}

const invoice = (order: Order): Source => ({ type: 'invoice', id: order.id })
const now = (company: Company) => timestamp(company.now())

export interface Sale {
  customer_id: number
  branch_id: number
  user_id: number
  items: { product_id: number; option?: string; quantity: number; price: number; sale_mode?: string }[]
  discount?: number
  note?: string
  at?: string
}

/** The lines of an order as they are kept; refuses unknown products, options and quantities. */
export function orderItems(company: Company, lines: Sale['items']): OrderItem[] {
  if (!lines.length) throw invalid('أضف منتجاً واحداً على الأقل.')
  return lines.map((line, index) => {
    const product = company.products.get(line.product_id, 'أحد المنتجات غير موجود.')
    if (!Number.isInteger(line.quantity) || line.quantity < 1 || line.price < 0)
      throw invalid(`تحقق من كمية وسعر ${product.name}.`)
    const option = optionOf(product, line.option)
    return {
      id: index + 1,
      product_id: product.id,
      option: option.name,
      quantity: line.quantity,
      price: line.price,
      cost: option.buy_price ?? product.buy_price,
      sale_mode: line.sale_mode ?? 'normal',
    }
  })
}

/** Makes an order and takes its goods from the branch; an order for which goods are missing waits for them. */
export function sell(company: Company, sale: Sale): Order {
  company.customers.get(sale.customer_id, 'الزبون غير موجود.')
  const items = orderItems(company, sale.items)
  const discount = sale.discount ?? 0
  if (discount < 0 || discount > sum(items, (item) => item.quantity * item.price))
    throw invalid('الخصم أكبر من مجموع الفاتورة.')
  const at = sale.at ?? now(company)
  const order = company.orders.add({
    created_at: at,
    customer_id: sale.customer_id,
    branch_id: sale.branch_id,
    user_id: sale.user_id,
    status: 'تم الطلب',
    items,
    discount,
    delivery_fee: 0,
    payments: [],
    carrier_id: null,
    agent_id: null,
    waybills: [],
    note: sale.note ?? '',
    is_stock_locked: false,
    history: [{ at, movement: 'إنشاء الطلب', details: '', user_id: sale.user_id }],
  })
  takeGoods(company, order, at)
  return order
}

/** Pieces of each product and option that the branch lacks for an order. */
function missingGoods(company: Company, order: Order) {
  const wanted = new Map<string, { item: OrderItem; quantity: number }>()
  for (const item of order.items) {
    const key = `${item.product_id} ${item.option}`
    wanted.set(key, { item, quantity: (wanted.get(key)?.quantity ?? 0) + item.quantity })
  }
  return [...wanted.values()].filter(({ item, quantity }) => {
    const option = optionOf(company.products.get(item.product_id), item.option)
    return optionQuantity(option, order.branch_id) < quantity
  })
}

/** Takes an order's goods out of its branch and books the sale, or locks the order when something is missing. */
export function takeGoods(company: Company, order: Order, at = now(company)) {
  order.is_stock_locked = missingGoods(company, order).length > 0
  if (order.is_stock_locked) return
  for (const item of order.items)
    moveStock(company, {
      product: company.products.get(item.product_id),
      option: item.option,
      branch_id: order.branch_id,
      change: -item.quantity,
      type: 'sale',
      description: `طلب #${order.id}`,
      user_id: order.user_id,
      document: { kind: 'invoice', id: order.id },
      at,
    })
  const booking = { branch_id: order.branch_id, source: invoice(order), at, description: `بيع — طلب #${order.id}` }
  company.books.post({ ...booking, debit: 'receivables', credit: 'sales', amount: totalOf(order) })
  const cost = sum(order.items, (item) => item.quantity * item.cost)
  company.books.post({ ...booking, debit: 'cost_of_sales', credit: 'inventory', amount: cost })
}

/** The opposite of `takeGoods`: before an order is changed, and when it is returned or cancelled. */
export function giveBackGoods(
  company: Company,
  order: Order,
  { branch_id, user_id, at }: { branch_id: number; user_id: number; at?: string },
) {
  if (order.is_stock_locked) return
  for (const item of order.items)
    moveStock(company, {
      product: company.products.get(item.product_id),
      option: item.option,
      branch_id,
      change: item.quantity,
      type: 'return',
      description: `إرجاع طلب #${order.id}`,
      user_id,
      document: { kind: 'invoice', id: order.id },
      at,
    })
  company.books.reverse(invoice(order), `إرجاع — طلب #${order.id}`, at)
}

/**
 * Counts money towards an order (or, below 0, takes it back) and moves its instalments on. Books nothing: whoever
 * calls it has booked the money.
 */
export function settleOrder(
  company: Company,
  order: Order,
  payment: Omit<OrderPayment, 'id' | 'at'> & { at?: string },
) {
  order.payments.push({ ...payment, id: company.nextPaymentId(), at: payment.at ?? now(company) })
  const plan = company.plans.rows.find((plan) => plan.invoice_id === order.id)
  if (plan) settlePlan(plan, payment.amount)
}

interface PaymentShare {
  treasury_account_id: number
  amount: number
}

/** Takes a payment into one or several accounts. */
export function payOrder(
  company: Company,
  order: Order,
  shares: readonly PaymentShare[],
  { user_id, at = now(company) }: { user_id: number; at?: string },
) {
  if (!isLive(order)) throw conflict('لا يمكن تسديد طلب راجع أو ملغي.')
  if (order.is_stock_locked) throw conflict('الطلب مقفل بانتظار توفر المخزون.')
  const owed = owedOn(order)
  if (!owed) throw conflict('الطلب مسدد مسبقاً.')
  const amount = sum(shares, (share) => share.amount)
  if (shares.some((share) => share.amount <= 0) || amount > owed) throw invalid('المبلغ أكبر من المتبقي على الطلب.')
  for (const share of shares) company.books.account({ treasury: share.treasury_account_id })
  for (const share of shares) {
    company.books.post({
      debit: { treasury: share.treasury_account_id },
      credit: 'receivables',
      amount: share.amount,
      description: `تسديد طلب #${order.id}`,
      branch_id: order.branch_id,
      source: { type: 'invoice_payment', id: order.id },
      at,
    })
    settleOrder(company, order, { ...share, user_id, at, voucher_id: null })
  }
}

/** Ends an order: its goods go back, and what was paid becomes the customer's advance. */
export function endOrder(
  company: Company,
  order: Order,
  status: 'راجع' | 'ملغي',
  { branch_id = order.branch_id, user_id, at = now(company) }: { branch_id?: number; user_id: number; at?: string },
) {
  if (!isLive(order)) throw conflict(`الطلب #${order.id} راجع أو ملغي مسبقاً.`)
  giveBackGoods(company, order, { branch_id, user_id, at })
  order.status = status
  order.history.push({ at, movement: status === 'راجع' ? 'إرجاع الطلب' : 'إلغاء الطلب', details: '', user_id })
  creditPayments(company, order, at)
}

/** What was paid on an order that is not delivered becomes the customer's advance. */
export function creditPayments(company: Company, order: Order, at?: string) {
  const paid = paidOn(order)
  company.books.post({
    debit: 'receivables',
    credit: 'customer_advances',
    amount: paid,
    description: `رصيد مقدم من طلب #${order.id}`,
    branch_id: order.branch_id,
    source: { type: 'invoice_credit', id: order.id },
    at,
  })
  company.customers.get(order.customer_id).advance += paid
  return paid
}

export const planTotal = (plan: CreditPlan) => sum(plan.installments, (instalment) => instalment.total)
export const planPaid = (plan: CreditPlan) => sum(plan.installments, (instalment) => instalment.paid)

/** The plans whose debt stands: not those of invoices that were returned, cancelled or put off. */
export function standingPlans({ orders, plans }: Company): CreditPlan[] {
  const ended = new Set(orders.rows.filter((order) => !isLive(order) || order.is_stock_locked).map(({ id }) => id))
  return plans.rows.filter((plan) => plan.invoice_id === null || !ended.has(plan.invoice_id))
}

/** Pays the earliest instalments first; an amount below 0 takes the latest payments back. */
export function settlePlan(plan: CreditPlan, amount: number) {
  let left = Math.abs(amount)
  for (const instalment of amount > 0 ? plan.installments : plan.installments.toReversed()) {
    const part = Math.min(left, amount > 0 ? instalment.total - instalment.paid : instalment.paid)
    if (part === 0) continue
    instalment.paid += amount > 0 ? part : -part
    instalment.was_paid = true
    left -= part
  }
}
