/*
 * Answers questions about products, orders, sales, purchases, cash and expenses. Each tool at the
 * end takes checked arguments, turns them into a record or a period, and reshapes the figures of
 * the report modules into short rows with common names such as amount, label and date. Order and
 * stock movement rows are filtered by the branches that the caller sees, while report figures get
 * their branch from the scope that periodOf builds. Where no period is given, periodOf falls back
 * to this month.
 */
import type { Company } from '../company/company'
import { search, sum } from '../company/lists'
import { quantityOf, stockState } from '../company/products'
import type { Order, Product } from '../company/records'
import { owedOn, paidOn, paymentStatusOf, totalOf } from '../company/sales'
import { businessDate } from '../company/time'
import type { Call } from '../http/call'
import { notFound } from '../http/refusal'
import { findProducts, MOVEMENT_LABELS } from '../products/products'
import { bestSellers, purchaseFigures, stockFigures } from '../reports/goods'
import { cashMovements, expenseFigures, profitOf } from '../reports/money'
import { collectionsIn, ordersIn, salesBy, salesFigures } from '../reports/sales'
import { before, changePct, type Scope } from '../reports/scope'
import { type Arguments, list, PERIOD, periodOf, type Tool } from './tool'

/**
 * current_stock is the quantity for the branch of the call; get_product_stock adds the one of each
 * branch.
 */
const describeProduct = ({ branchId }: Call, product: Product) => ({
  id: product.id,
  product_id: product.id,
  name: product.name,
  sku: product.sku,
  barcode: product.barcode,
  category: product.category,
  selling_price: product.sale_price,
  current_stock: quantityOf(product, branchId),
})

const productOf = ({ company }: Call, { product_id }: Arguments) =>
  company.products.get(product_id, 'المنتج غير موجود.')

const products = (call: Call, found: readonly Product[], given: Arguments) => {
  // list comes first, so only the returned rows are described, while count keeps the full number.
  const { count, rows } = list(found, given)
  return { count, rows: rows.map((product) => describeProduct(call, product)) }
}

const describeOrder = (company: Company, order: Order) => ({
  id: order.id,
  order_id: order.id,
  customer_id: order.customer_id,
  customer: company.customers.get(order.customer_id).name,
  date: businessDate(order.created_at),
  status: order.status,
  total: totalOf(order),
  paid: paidOn(order),
  remaining: owedOn(order),
})

function orderDetails(call: Call, order: Order | undefined) {
  // A missing order and one from a branch that the caller doesn't see get the same refusal, so the
  // reply doesn't reveal that the order exists. The check for undefined also serves
  // get_latest_order when there are no orders.
  if (!order || !call.sees(order.branch_id)) throw notFound('الطلب غير موجود.')
  const { company } = call
  return {
    ...describeOrder(company, order),
    payment_status: paymentStatusOf(order),
    items: order.items.map(({ product_id, quantity, price }) => ({
      product_id,
      name: company.products.get(product_id).name,
      quantity,
      selling_price: price,
    })),
  }
}

/**
 * filter makes a new array, which is why search_orders may reverse it in place without disturbing
 * the company's own rows.
 */
const visibleOrders = (call: Call) => call.company.orders.rows.filter((order) => call.sees(order.branch_id))

function salesSummary(call: Call, scope: Scope) {
  const { company } = call
  const { net, invoices, average, returns, returns_count } = salesFigures(company, scope)
  // credit_sales is the part still owed on the orders of the period, not their full value. The
  // dates are returned as well, so the answer shows which days a word like "this_week" stood for.
  return {
    from: scope.from,
    to: scope.to,
    net_sales: net,
    invoices,
    average_invoice: average,
    collected: collectionsIn(company, scope),
    credit_sales: sum(ordersIn(company, scope), owedOn),
    returns,
    returns_count,
  }
}

function comparison(call: Call, given: Arguments) {
  const { company } = call
  const scope = periodOf(call, given)
  // Profit needs a permission of its own, beyond the one for reports. Without it the key is left
  // out altogether, rather than given as 0, which would read as a result.
  const figures = (period: Scope) => ({
    net_sales: salesFigures(company, period).net,
    operating_expenses: expenseFigures(company, period).total,
    ...(call.can('view_financial') && { net_profit: profitOf(company, period).net_profit }),
  })
  const [current, previous] = [figures(scope), figures(before(scope))]
  // Both periods are built by the same function for the same caller, so they have the same keys
  // and going through one of them is enough. The current value comes first and the earlier one
  // second.
  const changes = Object.entries(previous).map(([name, then]) => [
    name,
    changePct(current[name as keyof typeof current] ?? 0, then),
  ])
  return { current, previous, change_percent: Object.fromEntries(changes) }
}

/** The reports' keys say nothing that the labels don't. */
const withoutKey = <Row extends { key: string }>({ key: _, ...row }: Row) => row

/** Categories that cost clearly more than in the period before. */
function expenseAnomalies(call: Call, given: Arguments) {
  const scope = periodOf(call, given)
  // The labels link the two periods, so a category's amount is found again only under an unchanged
  // label.
  const usual = new Map(expenseFigures(call.company, before(scope)).rows.map((row) => [row.label, row.amount]))
  // A category without earlier expenses is no anomaly, as there is nothing to compare it with. The
  // rise has to exceed one half: after 100, an amount of 150 is left out and 151 is kept.
  const found = expenseFigures(call.company, scope)
    .rows.map(({ label, amount }) => ({ label, amount, before: { amount: usual.get(label) ?? 0 } }))
    .filter((row) => row.before.amount > 0 && row.amount > row.before.amount * 1.5)
  return list(found, given)
}

function purchasesSummary(call: Call, given: Arguments) {
  const { company } = call
  const { found } = purchaseFigures(company, periodOf(call, given))
  // Adds up what was paid on each purchase, whenever it was paid: the period limits the purchases,
  // not the payments. Payments that name no purchase don't lower the rest of any invoice.
  const paid = new Map<number, number>()
  for (const { purchase_id, amount } of company.supplierPayments.rows)
    if (purchase_id) paid.set(purchase_id, (paid.get(purchase_id) ?? 0) + amount)
  // unpaid_only is applied after the rest is known, since it isn't stored on the purchase.
  // Reversing in place is harmless here because map and filter have made new arrays.
  const rows = found
    .map((purchase) => {
      // Ten pieces at 5, less a discount of 5, plus shipping of 3, make 48. With 20 paid, 28
      // remain; with 60 paid, the rest is 0 and not -12.
      const total =
        sum(purchase.items, (item) => item.quantity * item.unit_cost) - purchase.discount + purchase.shipping
      return {
        purchase_id: purchase.id,
        invoice_no: purchase.invoice_no,
        date: purchase.date,
        supplier: company.suppliers.get(purchase.supplier_id).name,
        amount: total,
        remaining: Math.max(0, total - (paid.get(purchase.id) ?? 0)),
      }
    })
    .filter((row) => !given.unpaid_only || row.remaining > 0)
    .reverse()
  // The totals cover every row that passed the filter, also those beyond the limit. With
  // unpaid_only they leave out settled invoices.
  return {
    totals: { amount: sum(rows, (row) => row.amount), remaining: sum(rows, (row) => row.remaining) },
    ...list(rows, given),
  }
}

export const tradeTools: readonly Tool[] = [
  {
    name: 'search_products',
    description: 'يبحث عن المنتجات بالاسم أو الرمز أو الباركود ويعيد أرقامها.',
    needs: 'can_manage_inventory',
    takes: ['query!', 'limit'],
    run: (call, given) => products(call, findProducts(call.company.products.rows, given.query ?? ''), given),
  },
  {
    name: 'get_product',
    description: 'ملف منتج: السعر والرمز والرصيد.',
    needs: 'can_manage_inventory',
    takes: ['product_id!'],
    run: (call, given) => describeProduct(call, productOf(call, given)),
  },
  {
    name: 'get_product_stock',
    description: 'كمية منتج في كل فرع.',
    needs: 'can_manage_inventory',
    takes: ['product_id!'],
    run: (call, given) => {
      const product = productOf(call, given)
      // Closed branches and those that the caller doesn't see are left out, so the branches
      // needn't add up to the product's whole stock.
      return {
        ...describeProduct(call, product),
        branches: call.company.branches.rows
          .filter((branch) => branch.is_active && call.sees(branch.id))
          .map(({ id, name }) => ({ branch: name, quantity: quantityOf(product, id) })),
      }
    },
  },
  {
    name: 'get_low_stock',
    description: 'المنتجات التي وصلت للحد الأدنى أو نفدت.',
    needs: 'can_manage_inventory',
    takes: ['limit'],
    run: (call, given) => {
      // Inactive products are skipped, since an empty shelf is no news for them. Every state but
      // "available" counts as low.
      const low = call.company.products.rows.filter(
        (product) => product.active && stockState(product, call.branchId) !== 'available',
      )
      const found = products(call, low, given)
      // It counts no further than it was asked to.
      return { ...found, count: found.rows.length }
    },
  },
  {
    name: 'get_product_movements',
    description: 'آخر حركات مخزون منتج.',
    needs: 'can_manage_inventory',
    takes: ['product_id!', 'limit'],
    run: (call, given) => {
      const { id: product_id, name } = productOf(call, given)
      // Movements in branches that the caller doesn't see are dropped before counting, so count
      // doesn't give them away.
      const moved = call.company.stockMovements.filter(
        (movement) => movement.product_id === product_id && call.sees(movement.branch_id),
      )
      // Turned round so that the limit keeps the last recorded movements.
      const { count, rows } = list(moved.toReversed(), given)
      // product_id stands at the top as well as in the rows, so a reader can tell whose movements
      // these are even when there are none. A type without a label is shown as it is.
      return {
        product_id,
        name,
        count,
        rows: rows.map(({ at, type, change, balance_after }) => ({
          product_id,
          date: businessDate(at),
          label: MOVEMENT_LABELS[type] ?? type,
          quantity: change,
          current_stock: balance_after,
        })),
      }
    },
  },
  {
    name: 'get_stagnant_products',
    description: 'المنتجات التي لم تُبع منذ 30 يوماً أو أكثر.',
    needs: 'can_manage_inventory',
    takes: ['limit'],
    run: (call, given) => {
      // The tool takes no period, so the figures are asked for with the default one, this month.
      const { idle } = stockFigures(call.company, periodOf(call, {}))
      const { count, rows } = list(idle, given)
      // The value is that of all idle products, not just of the listed ones. Without a last sale
      // the date is null.
      return {
        stock_value: sum(idle, (row) => row.value),
        count,
        rows: rows.map(({ product, days, last }) => ({
          ...describeProduct(call, product),
          days,
          last_sale: last ? businessDate(last) : null,
        })),
      }
    },
  },
  {
    name: 'search_orders',
    description: 'يبحث عن الطلبات برقمها أو باسم العميل أو هاتفه.',
    needs: 'can_see_orders',
    takes: ['query!', 'limit'],
    run: (call, given) => {
      const { company } = call
      // The typed text is compared with order number, customer name and phone together, so one
      // field serves all three. The rows are turned round first, to begin with the last recorded
      // orders.
      const found = search(visibleOrders(call).reverse(), given.query ?? '', (order) => {
        const { name, phone } = company.customers.get(order.customer_id)
        return `${order.id} ${name} ${phone}`
      })
      const { count, rows } = list(found, given)
      return { count, rows: rows.map((order) => describeOrder(company, order)) }
    },
  },
  {
    name: 'get_order',
    description: 'تفاصيل طلب ومواده.',
    needs: 'can_see_orders',
    takes: ['order_id!'],
    // An unknown id is left to orderDetails, which refuses it together with orders of other
    // branches.
    run: (call, { order_id }) => orderDetails(call, call.company.orders.find(order_id)),
  },
  {
    name: 'get_latest_order',
    description: 'آخر طلب مسجل.',
    needs: 'can_see_orders',
    takes: [],
    // The last row among those that the caller sees; another branch may have a later one.
    run: (call) => orderDetails(call, visibleOrders(call).at(-1)),
  },
  {
    name: 'get_daily_sales',
    description: 'مبيعات اليوم: الصافي وعدد الفواتير والمحصّل.',
    needs: 'view_reports',
    takes: [],
    run: (call) => salesSummary(call, periodOf(call, { period: 'today' })),
  },
  {
    name: 'get_sales_summary',
    description: 'ملخص المبيعات لفترة.',
    needs: 'view_reports',
    takes: PERIOD,
    run: (call, given) => salesSummary(call, periodOf(call, given)),
  },
  {
    name: 'get_period_comparison',
    description: 'يقارن مبيعات ومصاريف وأرباح فترة بالفترة السابقة لها.',
    needs: 'view_reports',
    takes: PERIOD,
    run: comparison,
  },
  {
    name: 'get_sales_breakdown',
    description: 'يقسم مبيعات فترة حسب اليوم أو المنتج أو التصنيف أو الموظف أو الفرع أو طريقة الدفع.',
    needs: 'view_reports',
    takes: ['by!', ...PERIOD, 'limit'],
    run: (call, given) => {
      // "by" is required, so the fallback to days only satisfies the type.
      const sales = salesBy(call.company, periodOf(call, given), given.by ?? 'day')
      return list(sales.map(withoutKey), given)
    },
  },
  {
    name: 'get_top_products',
    description: 'المنتجات الأكثر مبيعاً في فترة.',
    needs: 'view_reports',
    takes: [...PERIOD, 'limit'],
    run: (call, given) => {
      const { count, rows } = list(bestSellers(call.company, periodOf(call, given)), given)
      // revenue is renamed to amount, the name used in the other lists, and product_id is repeated
      // as id.
      return { count, rows: rows.map(({ revenue, ...row }) => ({ id: row.product_id, ...row, amount: revenue })) }
    },
  },
  {
    name: 'get_sales_returns',
    description: 'مرتجعات المبيعات في فترة ونسبتها.',
    needs: 'view_reports',
    takes: PERIOD,
    run: (call, given) => {
      const scope = periodOf(call, given)
      const { returns, returns_count } = salesFigures(call.company, scope)
      const orders = ordersIn(call.company, scope).length
      // The rate keeps one decimal: 3 returns on 40 orders give 75 / 10 = 7.5 percent. Without
      // orders it is 0, which avoids a division by zero.
      return {
        returns_count,
        returns_amount: returns,
        return_rate_percent: orders ? Math.round((returns_count / orders) * 1_000) / 10 : 0,
      }
    },
  },
  {
    name: 'get_cash_balance',
    description: 'رصيد الصناديق والحسابات المصرفية الآن.',
    needs: 'view_accounts',
    takes: [],
    run: (call) => {
      // The closing balance of today's movements serves as the balance now, so no earlier period
      // has to be asked for.
      const accounts = cashMovements(call.company, periodOf(call, { period: 'today' }))
      const rows = accounts.map(({ account, closing }) => ({ name: account.name, balance: closing }))
      return { balance: sum(rows, (row) => row.balance), rows }
    },
  },
  {
    name: 'get_purchases_summary',
    description: 'فواتير الشراء في فترة والمتبقي عليها.',
    needs: 'can_manage_inventory',
    takes: [...PERIOD, 'unpaid_only', 'limit'],
    run: purchasesSummary,
  },
  {
    name: 'get_expenses',
    description: 'مصاريف فترة حسب الفئة.',
    needs: 'view_expenses',
    takes: [...PERIOD, 'limit'],
    run: (call, given) => {
      const { total, rows } = expenseFigures(call.company, periodOf(call, given))
      // The total is that of the whole period; count and rows speak of categories, and the rows
      // alone are cut to the limit.
      return { total, ...list(rows.map(withoutKey), given) }
    },
  },
  {
    name: 'get_expense_anomalies',
    description: 'فئات المصاريف الأعلى من معدلها.',
    needs: 'view_expenses',
    takes: [...PERIOD, 'limit'],
    run: expenseAnomalies,
  },
]
