/*
 * Works out the purchase and stock reports: what was bought and is still owed, what lies in stock,
 * what sells and what stands idle. purchaseFigures, stockFigures and bestSellers do the sums and
 * also feed the dashboard, while purchases and inventory add tabs, search and paging for their own
 * pages. Some numbers follow the report's scope and others describe the present state, such as
 * supplier debts and stock, so two figures side by side may cover different periods.
 */
import { DAY_MS } from '../../../shared/baghdadTime'
import type { Company } from '../company/company'
import { groupBy, sum } from '../company/lists'
import { quantityOf } from '../company/products'
import { purchasePaid, purchaseTotal, supplierBalance } from '../company/purchasing'
import type { Product, Purchase } from '../company/records'
import { businessDate } from '../company/time'
import type { Call } from '../http/call'
import { findProducts, MOVEMENT_LABELS } from '../products/products'
import { isSold, ordersIn, paged } from './sales'
import { isIn, type Scope } from './scope'

/** Nobody is named on a purchase, so none belongs to an employee. */
const purchasesIn = (company: Company, scope: Scope) =>
  company.purchases.rows.filter(
    (purchase) =>
      purchase.status === 'confirmed' &&
      !scope.employeeId &&
      (!scope.branchId || purchase.branch_id === scope.branchId) &&
      isIn(scope, purchase.date),
  )

/**
 * Stops at zero, so an overpaid purchase does not reduce what is open on the others.
 */
const remainingOf = (company: Company, purchase: Purchase) =>
  Math.max(0, purchaseTotal(purchase) - purchasePaid(company, purchase))

/**
 * Purchases are limited by the scope, but supplier_debts takes every supplier's full balance
 * regardless of period or branch. Suppliers in credit count as zero: balances of 500 and -200 give
 * 500. supplier_payments follows only the dates and skips payments without a treasury account, so
 * goods sold to a supplier as an offset are not reported as money paid.
 */
export function purchaseFigures(company: Company, scope: Scope) {
  const found = purchasesIn(company, scope)
  const suppliers = [...groupBy(found, (purchase) => purchase.supplier_id)]
    .map(([supplier_id, purchases]) => ({
      supplier_id,
      name: company.suppliers.get(supplier_id).name,
      count: purchases.length,
      amount: sum(purchases, purchaseTotal),
    }))
    .sort((a, b) => b.amount - a.amount)
  return {
    found,
    suppliers,
    total: sum(found, purchaseTotal),
    supplier_payments: sum(company.supplierPayments.rows, (payment) =>
      payment.treasury_account_id && isIn(scope, payment.date) ? payment.amount : 0,
    ),
    supplier_debts: sum(company.suppliers.rows, (supplier) => Math.max(0, supplierBalance(company, supplier))),
  }
}

export function purchases(call: Call, scope: Scope) {
  const { company, query } = call
  const asked = query.text('tab')
  // Any other value falls back to the purchases tab.
  const tab = asked === 'suppliers' || asked === 'debts' ? asked : 'purchases'
  const { found, suppliers, total, supplier_debts } = purchaseFigures(company, scope)
  // Paid is later derived as total minus this sum, so an overpayment is not counted there: a
  // purchase of 1000 with 1200 paid adds 1000 to paid and 0 to remaining.
  const remaining = sum(found, (purchase) => remainingOf(company, purchase))
  const invoice = (purchase: Purchase) => ({
    purchase_id: purchase.id,
    invoice_no: purchase.invoice_no,
    date: purchase.date,
    supplier_id: purchase.supplier_id,
    supplier: company.suppliers.get(purchase.supplier_id).name,
    amount: purchaseTotal(purchase),
    paid: purchasePaid(company, purchase),
    remaining: remainingOf(company, purchase),
    status: purchase.status,
  })
  // Ignores the scope, so the debts tab shows confirmed purchases still open from any date and
  // branch. Being a function, it runs only when that tab is asked for.
  const open = () =>
    company.purchases.rows.filter((purchase) => purchase.status === 'confirmed' && remainingOf(company, purchase) > 0)
  return {
    tab,
    metrics: {
      count: found.length,
      amount: total,
      paid: total - remaining,
      remaining,
      quantity: sum(found, (purchase) => sum(purchase.items, (item) => item.quantity)),
      supplier_debts,
    },
    by_supplier: suppliers,
    ...(tab === 'suppliers'
      ? paged(call, company.suppliers.rows, (supplier) => {
          // Missing when the supplier has no purchases in the scope; he is still listed, with
          // zeros. Purchases and invoices on the row follow the scope, while total_paid, balance
          // and last_purchase cover his whole history.
          const bought = suppliers.find((row) => row.supplier_id === supplier.id)
          const payments = company.supplierPayments.rows.filter((payment) => payment.supplier_id === supplier.id)
          return {
            supplier_id: supplier.id,
            name: supplier.name,
            phone: supplier.phone,
            purchases: bought?.amount ?? 0,
            invoices: bought?.count ?? 0,
            total_paid: sum(payments, (payment) => payment.amount),
            balance: supplierBalance(company, supplier),
            last_purchase:
              company.purchases.rows.findLast(({ supplier_id }) => supplier_id === supplier.id)?.date ?? null,
          }
        })
      : paged(call, (tab === 'debts' ? open() : found).toReversed(), invoice)),
  }
}

/**
 * Days without a sale. The first entry is also the limit for counting as idle in stockFigures, so
 * the smallest must stay first.
 */
const STAGNANT_AFTER = [30, 60, 90, 180] as const

/**
 * Values the pieces at the product's present buying price, without regard to options.
 */
const stockValue = (product: Product, branchId: number | null) => quantityOf(product, branchId) * product.buy_price

/**
 * Describes stock as it is now; of the scope only the branch is used, not the dates or the
 * employee.
 */
export function stockFigures(company: Company, { branchId }: Scope) {
  const lastSales = new Map<number, string>()
  // Later rows overwrite earlier ones, so the date kept is the latest only while orders are stored
  // in time order. Sales from all branches count, even when the stock of a single branch is asked
  // for.
  for (const order of company.orders.rows)
    if (isSold(order)) for (const item of order.items) lastSales.set(item.product_id, order.created_at)
  const now = company.now().getTime()
  const held = company.products.rows.filter((product) => quantityOf(product, branchId) > 0)
  const idle = held
    .map((product) => {
      const last = lastSales.get(product.id)
      // A product that was never sold is aged from its creation. Days are rounded down, so 29.9
      // days count as 29 and the product is not idle yet.
      const days = Math.floor((now - Date.parse(last ?? product.created_at)) / DAY_MS)
      return { product, last, days, value: stockValue(product, branchId) }
    })
    .filter(({ days }) => days >= STAGNANT_AFTER[0])
    .sort((a, b) => b.days - a.days)
  // Reaching the threshold is enough, so 5 pieces with a threshold of 5 are low. Products with no
  // stock can be low but never idle, since idle is drawn from held.
  const low = company.products.rows.filter(
    (product) => product.active && quantityOf(product, branchId) <= product.low_stock_threshold,
  )
  return {
    idle,
    low,
    quantity: sum(held, (product) => quantityOf(product, branchId)),
    value: sum(held, (product) => stockValue(product, branchId)),
  }
}

/**
 * Adds up quantity and revenue per product over the sold orders in scope: 2 at 5000 and then 1 at
 * 4000 give 3 pieces and 14000. The ranking goes by pieces, not revenue, and stops at ten; the
 * dashboard relies on the first being the best.
 */
export function bestSellers(company: Company, scope: Scope) {
  const sold = new Map<number, { quantity: number; revenue: number }>()
  for (const order of ordersIn(company, scope).filter(isSold))
    for (const { product_id, quantity, price } of order.items) {
      const row = sold.get(product_id) ?? { quantity: 0, revenue: 0 }
      sold.set(product_id, { quantity: row.quantity + quantity, revenue: row.revenue + quantity * price })
    }
  return [...sold]
    .map(([product_id, row]) => ({ product_id, name: company.products.get(product_id).name, ...row }))
    .sort((a, b) => b.quantity - a.quantity)
    .slice(0, 10)
}

export function inventory(call: Call, scope: Scope) {
  const { company, query } = call
  const { branchId } = scope
  const asked = query.text('tab')
  const tab = asked === 'low' || asked === 'stagnant' || asked === 'movements' ? asked : 'stock'
  const { idle, low, quantity, value } = stockFigures(company, scope)
  // The time of a movement is turned into a business date before it is tested, because the scope's
  // range is made of such dates.
  const moved = company.stockMovements.filter(
    (movement) => (!branchId || movement.branch_id === branchId) && isIn(scope, businessDate(movement.at)),
  )
  const label = (type: string) => MOVEMENT_LABELS[type] ?? type
  const typed = query.text('search')
  // Holds product objects, not ids, so the tests below work only if the idle rows and products.get
  // hand out the same objects as the product table.
  const searched = new Set(findProducts(company.products.rows, typed))

  // Each list is a function so that only the chosen tab is filtered and paged. The keys must match
  // the values that tab can take.
  const lists = {
    stock: () =>
      paged(call, [...searched], (product) => {
        const pieces = quantityOf(product, branchId)
        return {
          product_id: product.id,
          name: product.name,
          sku: product.sku,
          category: product.category,
          quantity: pieces,
          available: pieces,
          average_cost: product.buy_price,
          value: stockValue(product, branchId),
          sale_price: product.sale_price,
        }
      }),
    low: () =>
      paged(call, findProducts(low, typed), (product) => {
        const pieces = quantityOf(product, branchId)
        const { id: product_id, name, low_stock_threshold: threshold } = product
        // With a threshold of 10 and 4 pieces the shortage is 6; exactly at the threshold it is 0,
        // though the product is still listed.
        return { product_id, name, quantity: pieces, threshold, shortage: Math.max(0, threshold - pieces) }
      }),
    stagnant: () =>
      paged(
        call,
        idle.filter(({ product }) => searched.has(product)),
        ({ product, last, days, value }) => ({
          id: product.id,
          name: product.name,
          quantity: quantityOf(product, branchId),
          value,
          days,
          last_sale: last ? businessDate(last) : null,
        }),
      ),
    movements: () =>
      paged(
        call,
        moved.filter(({ product_id }) => searched.has(company.products.get(product_id))).toReversed(),
        (movement) => {
          // Past movements are valued at today's buying price, so their value changes whenever
          // that price does.
          const product = company.products.get(movement.product_id)
          return {
            id: movement.id,
            date: businessDate(movement.at),
            product_id: product.id,
            product: product.name,
            type: label(movement.type),
            direction: movement.change > 0 ? 'in' : 'out',
            quantity: Math.abs(movement.change),
            value: Math.abs(movement.change) * product.buy_price,
            source: movement.description,
          }
        },
      ),
  }
  // The metrics do not follow the search text, only the lists do. Movement types add quantities
  // without their sign, so +5 and -2 of one type make 7.
  return {
    tab,
    metrics: {
      quantity,
      value,
      low_stock: low.length,
      stagnant: idle.length,
      stagnant_value: sum(idle, (row) => row.value),
      stagnant_buckets: Object.fromEntries(
        STAGNANT_AFTER.map((days) => {
          // The groups overlap: a product idle for 100 days is counted under 30, 60 and 90, so
          // they must not be added together.
          const rows = idle.filter((row) => row.days >= days)
          return [days, { count: rows.length, value: sum(rows, (row) => row.value) }]
        }),
      ),
      movement_types: [...groupBy(moved, (movement) => movement.type)].map(([type, rows]) => ({
        type: label(type),
        quantity: sum(rows, (movement) => Math.abs(movement.change)),
      })),
    },
    best_sellers: bestSellers(company, scope),
    ...lists[tab](),
  }
}
