/*
 * Lists, shows, records and cancels purchase invoices, and offers the product search and quick
 * supplier entry that go with them. A new invoice is stored as a draft, then received if it is to
 * be confirmed, and only then paid; cancelling takes the goods out of stock again and reverses the
 * books. The invoice does not hold what was paid on it: that is added up from the supplier
 * payments, and both the remaining amount and the tab follow from it.
 */
import { z } from 'zod'
import type { Company } from '../company/company'
import { rowsPage, search, sum } from '../company/lists'
import { moveStock, optionOf, optionQuantity } from '../company/products'
import { paySupplier, purchaseTotal, receivePurchase } from '../company/purchasing'
import type { Purchase } from '../company/records'
import { timestamp } from '../company/time'
import type { Call } from '../http/call'
import { date, id, optionalId, requiredText, text } from '../http/input'
import { conflict, invalid } from '../http/refusal'
import type { Group } from '../http/router'
import { costOf, suggestProducts } from '../products/products'
import { addSupplier } from './suppliers'

export const purchases: Group = {
  success: {
    'GET /purchases/api/page': ['can_manage_inventory', list],
    'POST /purchases/create': ['can_manage_inventory', create],
    'POST /purchases/api/{id}/cancel': ['can_manage_inventory', cancel],
    'POST /suppliers/api/quick-create': [['can_manage_inventory', 'can_manage_suppliers'], quickCreateSupplier],
  },
  raw: {
    'GET /purchases/api/{id}': [
      ['can_manage_inventory', 'can_manage_suppliers'],
      (call) => purchaseRow(call.company, call.company.purchases.get(call.id(), 'فاتورة الشراء غير موجودة.')),
    ],
    'GET /purchases/api/products/search': ['can_manage_inventory', searchProducts],
  },
}

/** What was paid on each invoice; adding up the payments anew for every invoice would take too long. */
function paidByPurchase(company: Company) {
  const paid = new Map<number, number>()
  // Payments tied to no invoice are skipped. An invoice without payments gets no entry, so readers
  // of the map fall back to 0.
  for (const { purchase_id, amount } of company.supplierPayments.rows)
    if (purchase_id) paid.set(purchase_id, (paid.get(purchase_id) ?? 0) + amount)
  return paid
}

/**
 * Only a confirmed invoice can owe anything. With a total of 100, a payment of 30 leaves 70, and
 * one of 120 leaves 0 and not a negative amount.
 */
const remainingOf = (purchase: Purchase, paid: number) =>
  purchase.status === 'confirmed' ? Math.max(0, purchaseTotal(purchase) - paid) : 0

/**
 * The unpaid tab is not a stored status: it is a confirmed invoice with something left to pay,
 * even if part has been paid.
 */
function tabOf(purchase: Purchase, paid: number) {
  if (purchase.status !== 'confirmed') return purchase.status
  return remainingOf(purchase, paid) > 0 ? 'unpaid' : 'confirmed'
}

const nameOf = (company: Company, productId: number) => company.products.get(productId).name

function list(call: Call) {
  const { company, query } = call
  const paid = paidByPurchase(company)
  const paidOn = (purchase: Purchase) => paid.get(purchase.id) ?? 0
  const supplierId = query.number('supplier_id')
  const from = query.text('date_from')
  const to = query.text('date_to')
  // A filter that was not sent lets everything through, and both end dates are included. The
  // branch check applies whatever the filters are.
  const inScope = company.purchases.rows.filter(
    (purchase) =>
      call.sees(purchase.branch_id) &&
      (!supplierId || purchase.supplier_id === supplierId) &&
      (!from || purchase.date >= from) &&
      (!to || purchase.date <= to),
  )
  // Of the goods, only the first item's name can be searched, the same one the row shows as
  // first_product.
  const found = search(inScope, query.text('search'), (purchase) =>
    [
      purchase.invoice_no,
      purchase.supplier_invoice_no,
      company.suppliers.get(purchase.supplier_id).name,
      ...purchase.items.slice(0, 1).map((item) => nameOf(company, item.product_id)),
    ].join(' '),
  )
  // Counted before the tab is applied, so the numbers on the tabs stay the same when another is
  // chosen. Of five confirmed invoices with two still owing, three count as confirmed and two as
  // unpaid.
  const counts = { all: found.length, draft: 0, confirmed: 0, unpaid: 0, cancelled: 0 }
  for (const purchase of found) counts[tabOf(purchase, paidOn(purchase))]++
  const tab = query.text('tab')
  const shown = tab && tab !== 'all' ? found.filter((purchase) => tabOf(purchase, paidOn(purchase)) === tab) : found
  // This goes by status and not by tab, so the totals include the unpaid invoices too.
  const confirmed = found.filter((purchase) => purchase.status === 'confirmed')
  return {
    ...rowsPage(query, shown, {
      order: { by: (purchase) => purchase.created_at, descending: true },
      // Passing the paid amount matters: without it, purchaseRow would add up all the payments
      // again for each row.
      show: (purchase) => purchaseRow(company, purchase, paidOn(purchase)),
    }),
    counts,
    summary: {
      total_amount: sum(confirmed, purchaseTotal),
      count: counts.all - counts.cancelled,
      draft: counts.draft,
      unpaid: counts.unpaid,
      remaining_amount: sum(confirmed, (purchase) => remainingOf(purchase, paidOn(purchase))),
    },
    suppliers: company.suppliers.rows.map(({ id, name }) => ({ id, name })),
  }
}

/**
 * The default for paid is worked out only when the caller leaves it out, as the route for a single
 * invoice does.
 */
export function purchaseRow(
  company: Company,
  purchase: Purchase,
  paid = paidByPurchase(company).get(purchase.id) ?? 0,
) {
  const payments = company.supplierPayments.rows.filter((payment) => payment.purchase_id === purchase.id)
  // What was paid is shown for any status, while the remaining amount is 0 unless confirmed; a
  // cancelled invoice can therefore show payments and nothing owed. The option goes out under the
  // name color.
  return {
    id: purchase.id,
    invoice_no: purchase.invoice_no,
    date: purchase.date,
    supplier_id: purchase.supplier_id,
    supplier: company.suppliers.get(purchase.supplier_id).name,
    status: purchase.status,
    tab: tabOf(purchase, paid),
    supplier_invoice_no: purchase.supplier_invoice_no,
    notes: purchase.notes,
    item_count: purchase.items.length,
    first_product: purchase.items[0] ? nameOf(company, purchase.items[0].product_id) : '',
    grand_total: purchaseTotal(purchase),
    paid_total: paid,
    remaining_total: remainingOf(purchase, paid),
    purchase_mode: purchase.purchase_mode,
    items: purchase.items.map(({ product_id, option, quantity, unit_cost }) => ({
      product_id,
      product: nameOf(company, product_id),
      color: option,
      quantity,
      unit_cost,
      line_total: quantity * unit_cost,
    })),
    payments: payments.map(({ amount, date, payment_method, treasury_account_id, note }) => ({
      amount,
      paid_at: date,
      payment_method,
      account_name: company.books.treasury.find(treasury_account_id)?.name ?? '',
      note,
    })),
  }
}

function searchProducts(call: Call) {
  // The callbacks add the buying price: the product's own at the top, and for each option whatever
  // costOf gives.
  return suggestProducts(
    call,
    ({ buy_price }) => ({ buy_price }),
    (product, option) => ({
      id: option.id,
      buy_price: costOf(product, option),
      image_url: option.image_url,
      active: option.active,
    }),
  )
}

/**
 * There are two kinds of discount: the one on a line comes off the cost of each unit, the outer
 * one off the invoice as a whole. Quantities and discounts are whole numbers, while unit costs and
 * payments may have fractions.
 */
const newPurchase = z.object({
  supplier_id: id,
  purchase_date: date,
  purchase_mode: z.enum(['cash', 'credit', 'bank']),
  status: z.enum(['confirmed', 'draft']),
  supplier_invoice_no: text,
  notes: text,
  discount_value: z.int().min(0),
  shipping_extra: z.int().min(0),
  items: z
    .array(
      z.object({
        product_id: id,
        quantity: z.int().min(1, 'أدخل كمية صحيحة لكل منتج.'),
        unit_cost_before_discount: z.number().min(0),
        discount_value: z.int().min(0),
        color: text,
      }),
    )
    .min(1, 'أضف منتجاً واحداً على الأقل.'),
  payments: z.array(z.object({ amount: z.number().min(0), payment_method: text, treasury_account_id: optionalId })),
})

/**
 * The supplier, products, discounts and payments are checked before the invoice is added, so a
 * request refused by these checks leaves nothing behind.
 */
function create(call: Call) {
  const { company } = call
  const body = call.read(newPurchase)
  company.suppliers.get(body.supplier_id, 'المورد غير موجود.')
  // The line discount is taken off here and only the net cost is stored: 1000 less 100 is 900, and
  // three units are worth 2700.
  const items = body.items.map((line) => ({
    product_id: line.product_id,
    option: optionOf(company.products.get(line.product_id, 'أحد المنتجات غير موجود.'), line.color).name,
    quantity: line.quantity,
    unit_cost: line.unit_cost_before_discount - line.discount_value,
  }))
  const value = sum(items, (item) => item.quantity * item.unit_cost)
  // Each line is tested by itself, since a negative cost could be hidden in the sum by the other
  // lines. A discount equal to the value of the goods passes; shipping is not part of that value.
  if (items.some((item) => item.unit_cost < 0) || body.discount_value > value)
    throw invalid('الخصم أكبر من قيمة الفاتورة.')

  const branch_id = call.branchFor()
  const total = purchaseTotal({ items, discount: body.discount_value, shipping: body.shipping_extra })
  // A draft takes no payments, even if some were sent.
  const payments = body.status === 'draft' ? [] : paymentsOf(company, body, branch_id, total)
  if (sum(payments, (payment) => payment.amount) > total) throw invalid('المدفوع أكبر من إجمالي الفاتورة.')
  for (const payment of payments) company.books.expectFunds(payment.treasury_account_id, payment.amount)

  // The number is one more than the count of rows: after 41 invoices comes P-00042. Cancelling
  // keeps its row, so it does not lower the count.
  const purchase = company.purchases.add({
    invoice_no: `P-${String(company.purchases.rows.length + 1).padStart(5, '0')}`,
    date: body.purchase_date,
    supplier_id: body.supplier_id,
    branch_id,
    status: 'draft',
    purchase_mode: body.purchase_mode,
    supplier_invoice_no: body.supplier_invoice_no,
    notes: body.notes,
    items,
    discount: body.discount_value,
    shipping: body.shipping_extra,
    created_at: timestamp(company.now()),
  })
  // The row was added as a draft whatever was asked for, and nothing here sets it to confirmed;
  // that is left to receivePurchase.
  if (body.status === 'confirmed') receivePurchase(company, purchase, call.user.id)
  // Payments come after the invoice is added because they carry its id, by which paidByPurchase
  // finds them later.
  for (const payment of payments)
    paySupplier(
      company,
      {
        ...payment,
        supplier_id: purchase.supplier_id,
        purchase_id: purchase.id,
        date: purchase.date,
        document_number: '',
        note: '',
      },
      branch_id,
    )
  return { purchase_id: purchase.id, invoice_no: purchase.invoice_no, message: 'تم حفظ فاتورة الشراء.' }
}

/** An invoice paid in cash is paid whole from the branch's box; the others say what was paid. */
function paymentsOf({ books }: Company, body: z.infer<typeof newPurchase>, branchId: number, total: number) {
  const boxes = books.treasury.rows.filter((account) => account.type === 'cash')
  // A branch without its own box uses the first cash account there is. A box is needed for every
  // mode, as it also serves payments that name no account.
  const box = boxes.find((account) => account.branch_id === branchId) ?? boxes[0]
  if (!box) throw conflict('لا يوجد صندوق لهذا الفرع.')
  // Payments sent with a cash invoice are ignored. A total of zero gives no payment at all.
  if (body.purchase_mode === 'cash')
    return total ? [{ amount: total, payment_method: 'cash' as const, treasury_account_id: box.id }] : []
  // An invoice of nothing is paid with nothing.
  const paid = body.payments.filter((payment) => payment.amount > 0)
  // The method follows from the type of the account, whatever method was sent.
  return paid.map((payment) => {
    const account = books.treasury.get(payment.treasury_account_id ?? box.id, 'الحساب المالي غير موجود.')
    return {
      amount: payment.amount,
      payment_method: account.type === 'cash' ? ('cash' as const) : ('bank' as const),
      treasury_account_id: account.id,
    }
  })
}

/** The goods leave the branch again. What was paid stays with the supplier as a credit. */
function cancel(call: Call) {
  const { company } = call
  const purchase = company.purchases.get(call.id(), 'فاتورة الشراء غير موجودة.')
  if (purchase.status === 'cancelled') throw conflict('فاتورة الشراء ملغية مسبقاً.')
  // A draft skips all this, since create neither receives its goods nor pays for it; only its
  // status changes.
  if (purchase.status === 'confirmed') {
    const { branch_id, invoice_no } = purchase
    // Adds up what is needed for each product and option, because an invoice may repeat one. With
    // 5 in stock, lines of 3 and 4 would each pass alone, but the second is tested against 7 and
    // refused.
    const wanted = new Map<string, number>()
    for (const { product_id, option, quantity } of purchase.items) {
      const line = `${product_id} ${option}`
      wanted.set(line, (wanted.get(line) ?? 0) + quantity)
      const product = company.products.get(product_id)
      if (optionQuantity(optionOf(product, option), branch_id) < (wanted.get(line) ?? 0))
        throw conflict(`بيع جزء من ${product.name}؛ لا يمكن إلغاء الفاتورة.`)
    }
    const description = `إلغاء شراء ${invoice_no}`
    // A second loop, started only when every line has passed; moving stock while checking could
    // leave a refused cancellation half done.
    for (const { product_id, option, quantity } of purchase.items)
      moveStock(company, {
        product: company.products.get(product_id),
        option,
        branch_id,
        change: -quantity,
        type: 'purchase',
        description,
        user_id: call.user.id,
        document: { kind: 'purchase', id: purchase.id },
      })
    company.books.reverse({ type: 'purchase', id: purchase.id }, description)
  }
  // The row stays in the table. Its new status blocks a second cancellation and takes it out of
  // the confirmed totals.
  purchase.status = 'cancelled'
  return { message: 'تم إلغاء فاتورة الشراء.' }
}

function quickCreateSupplier(call: Call) {
  const { name, phone } = call.read(z.object({ name: requiredText('أدخل اسم المورد.'), phone: text }))
  // The short form asks for name and phone only; the other details start blank and the opening
  // balance at zero.
  const supplier = addSupplier(call.company, { name, phone, phone2: '', address: '', opening_balance: 0 })
  return { supplier: { id: supplier.id, name: supplier.name } }
}
