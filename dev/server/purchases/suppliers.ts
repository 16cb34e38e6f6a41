/*
 * Serves the supplier screens: listing, adding and editing suppliers, paying them, selling them
 * goods and printing their statements. A supplier's balance is worked out from records, not
 * stored: opening balance plus confirmed purchases minus supplier payments. It is positive when
 * the company owes him and negative when he owes the company. Handlers that change an existing
 * supplier find him by the id in the path first, then read the input, then write. A sale to a
 * supplier also writes a payment of method offset, so it lowers the balance through the same sum
 * as money paid.
 */
import { z } from 'zod'
import { type Company, partOf } from '../company/company'
import { rowsPage, search, sum } from '../company/lists'
import { moveStock, optionOf, optionQuantity } from '../company/products'
import { exactly, paySupplier, purchaseTotal, supplierBalance } from '../company/purchasing'
import type { Supplier, SupplierPayment } from '../company/records'
import { Table } from '../company/tables'
import { businessDate, timestamp } from '../company/time'
import { accountsInScope } from '../finance/accounts'
import type { Call } from '../http/call'
import { date, id, number, requiredText, text } from '../http/input'
import { conflict } from '../http/refusal'
import type { Group } from '../http/router'
import { dinars, printPage } from '../output/printPage'
import { costOf, salePrice, suggestProducts } from '../products/products'

export const suppliers: Group = {
  success: {
    'GET /suppliers/api/page': ['can_manage_suppliers', list],
    'GET /suppliers/api/{id}': ['can_manage_suppliers', (call) => supplierDetails(call, supplierOf(call))],
    'POST /suppliers/api/create': ['can_manage_suppliers', create],
    'POST /suppliers/api/{id}/update': ['can_manage_suppliers', update],
    'POST /suppliers/api/{id}/pay': ['can_manage_suppliers', pay],
    'POST /suppliers/api/{id}/sale': ['can_manage_suppliers', sale],
  },
  raw: {
    'GET /suppliers/api/sale-products': ['can_manage_suppliers', saleProducts],
    'GET /suppliers/statement/print/{id}': ['can_manage_suppliers', printStatement],
  },
}

/** Goods sold to a supplier; their price is set against what the company owes him. */
interface SupplierSale {
  id: number
  supplier_id: number
  invoice_no: string
  date: string
  /**
   * Sum of quantity times price over the lines, and also the amount of the offset payment written
   * with the sale.
   */
  total: number
  products_label: string
}
/**
 * One company must get the same table back on each call, because sellToSupplier adds rows and
 * numbers invoices by their count, while supplierDetails reads them in a later request.
 */
const salesOf = partOf(() => new Table<SupplierSale>())

const supplierOf = (call: Call) => call.company.suppliers.get(call.id(), 'المورد غير موجود.')

/**
 * Stores the supplier and posts his opening balance to the books, so the ledger and the supplier's
 * own balance start level. The sign picks the sides and the amount is posted without it: 500
 * credits payables by 500, while -200 debits payables by 200. A name that exactly equals an
 * existing one is refused before anything is written.
 */
export function addSupplier(company: Company, fields: Omit<Supplier, 'id' | 'created_at'>) {
  if (company.suppliers.rows.some((supplier) => supplier.name === fields.name)) throw conflict('اسم المورد مسجل مسبقاً.')
  const supplier = company.suppliers.add({ ...fields, created_at: timestamp(company.now()) })
  company.books.post({
    ...(fields.opening_balance > 0
      ? { debit: 'opening' as const, credit: 'payables' as const }
      : { debit: 'payables' as const, credit: 'opening' as const }),
    amount: Math.abs(fields.opening_balance),
    description: `رصيد افتتاحي: ${fields.name}`,
    branch_id: null,
  })
  return supplier
}

/**
 * Adds the computed balance to the stored fields. Purchases that are not confirmed are left out,
 * while payments count whether or not they name a purchase. With an opening balance of 500,
 * confirmed purchases of 1000 and payments of 300, total_debt is 1500 and remaining is 1200.
 */
function supplierRow(company: Company, supplier: Supplier) {
  const purchases = company.purchases.rows.filter(
    ({ supplier_id, status }) => supplier_id === supplier.id && status === 'confirmed',
  )
  const payments = company.supplierPayments.rows.filter(({ supplier_id }) => supplier_id === supplier.id)
  const total_purchases = exactly(sum(purchases, purchaseTotal))
  const total_paid = exactly(sum(payments, (payment) => payment.amount))
  // The latest date is found by sorting text, so dates must be written so that alphabetical order
  // is also time order. A supplier without movements gets an empty string.
  const dates = [...purchases, ...payments].map(({ date }) => date)
  return {
    ...supplier,
    total_debt: supplier.opening_balance + total_purchases,
    total_paid,
    remaining: exactly(supplier.opening_balance + total_purchases - total_paid),
    total_purchases,
    purchase_count: purchases.length,
    payment_count: payments.length,
    last_transaction: dates.sort().at(-1) ?? '',
    member_count: 1,
  }
}
type SupplierRow = ReturnType<typeof supplierRow>

/**
 * Serves both as the filter for the chosen tab and as the source of the tab counts in list, so a
 * new entry here appears in both.
 */
const TABS: Record<string, (row: SupplierRow) => boolean> = {
  all: () => true,
  debt: (row) => row.remaining > 0,
  credit: (row) => row.remaining < 0,
  settled: (row) => row.remaining === 0,
}

function list({ company, query }: Call) {
  // Compared with the size of the balance, whatever its sign, so a minimum of 100 keeps both 150
  // and -150.
  const least = query.number('min_balance') ?? 0
  const found = search(
    company.suppliers.rows,
    query.text('search'),
    ({ name, phone, phone2, address }) => `${name} ${phone} ${phone2} ${address}`,
  )
    .map((supplier) => supplierRow(company, supplier))
    .filter((row) => Math.abs(row.remaining) >= least)
  // No tab means all; an unknown tab matches nothing and gives an empty page, not the full list.
  const isShown = TABS[query.text('tab') || 'all'] ?? (() => false)
  const order = {
    balance: { by: (row: SupplierRow) => Math.abs(row.remaining), descending: true },
    recent: { by: (row: SupplierRow) => row.last_transaction, descending: true },
  }[query.text('sort')]
  // Counts and summary come from found, before the tab filter, so they stay the same while the
  // user moves between tabs. Payable and credit are summed apart: balances of 500 and -200 give
  // 500 and 200, not a net 300.
  return {
    ...rowsPage(query, found.filter(isShown), { order: order ?? { by: (row) => row.name }, show: (row) => row }),
    counts: Object.fromEntries(Object.entries(TABS).map(([tab, fits]) => [tab, found.filter(fits).length])),
    summary: {
      count: found.length,
      payable: sum(found, (row) => Math.max(0, row.remaining)),
      credit: sum(found, (row) => Math.max(0, -row.remaining)),
      purchases: sum(found, (row) => row.total_purchases),
    },
  }
}

export function supplierDetails(call: Call, supplier: Supplier) {
  const { company } = call
  const payments = company.supplierPayments.rows.filter(({ supplier_id }) => supplier_id === supplier.id)
  // Unlike supplierRow, this keeps purchases of every status, so the page shows them all; those
  // not confirmed get a remaining_total of 0 further down.
  const purchases = company.purchases.rows.filter(({ supplier_id }) => supplier_id === supplier.id)
  const sales = salesOf(company).rows.filter(({ supplier_id }) => supplier_id === supplier.id)
  return {
    supplier: supplierRow(company, supplier),
    purchases: purchases.toReversed().map((purchase) => {
      const grand_total = purchaseTotal(purchase)
      // Only payments that name this purchase count towards it. Those from pay and sellToSupplier
      // carry no purchase, so they lower the supplier's balance but no invoice's remainder. For an
      // invoice of 1000 with 300 paid on it and 200 paid on account, remaining_total is 700 while
      // the supplier is owed 500.
      const paid_total = sum(payments, (payment) => (payment.purchase_id === purchase.id ? payment.amount : 0))
      return {
        id: purchase.id,
        invoice_no: purchase.invoice_no,
        date: purchase.date,
        status: purchase.status,
        products_label: purchase.items.map((item) => company.products.get(item.product_id).name).join('، '),
        grand_total,
        paid_total,
        remaining_total: purchase.status === 'confirmed' ? Math.max(0, grand_total - paid_total) : 0,
      }
    }),
    payments: payments.toReversed().map(({ id, date, amount, note, document_number, payment_method, purchase_id }) => ({
      id,
      date,
      amount,
      note,
      document_number,
      payment_method,
      invoice_labels: purchase_id ? [company.purchases.get(purchase_id).invoice_no] : [],
    })),
    sales: sales.toReversed().map(({ id, invoice_no, date, total, products_label }) => ({
      id,
      invoice_no,
      date,
      grand_total: total,
      products_label,
    })),
    treasury_accounts: accountsInScope(call).map(({ id, name, is_default }) => ({ id, name, is_default })),
  }
}

const supplierFields = z.object({
  name: requiredText('أدخل اسم المورد.'),
  phone: text,
  phone2: text,
  address: text,
  opening_balance: number.pipe(z.int()).default(0),
})

function create(call: Call) {
  return { id: addSupplier(call.company, call.read(supplierFields)).id, message: 'تمت إضافة المورد.' }
}

/**
 * The opening balance is left out because addSupplier has already posted it to the books; changing
 * the field alone would part the supplier's balance from the ledger.
 */
function update(call: Call) {
  const supplier = supplierOf(call)
  Object.assign(supplier, call.read(supplierFields.omit({ opening_balance: true })))
  return { id: supplier.id, message: 'تم حفظ بيانات المورد.' }
}

const PAYMENT_LABELS: Record<SupplierPayment['payment_method'], string> = {
  cash: 'دفعة نقدية',
  bank: 'دفعة مصرفية',
  offset: 'بضاعة بيعت للمورد',
}

/** Everything that made up the balance, in the order of its days. */
function printStatement(call: Call) {
  const { company } = call
  const supplier = supplierOf(call)
  const { opening_balance, created_at } = supplier
  const isOwn = ({ supplier_id }: { supplier_id: number }) => supplier_id === supplier.id
  const bought = company.purchases.rows.filter((purchase) => isOwn(purchase) && purchase.status === 'confirmed')
  // Purchases are placed before payments and the sort is stable, so on a shared date the purchase
  // is printed first and the running balance rises before it falls.
  const movements = [
    ...bought.map((purchase) => ({
      date: purchase.date,
      label: 'فاتورة شراء',
      document: purchase.invoice_no,
      due: purchaseTotal(purchase),
      paid: 0,
    })),
    ...company.supplierPayments.rows
      .filter(isOwn)
      .map(({ date, payment_method, document_number, purchase_id, amount }) => ({
        date,
        label: PAYMENT_LABELS[payment_method],
        document: document_number || (company.purchases.find(purchase_id)?.invoice_no ?? ''),
        due: 0,
        paid: amount,
      })),
  ].sort((a, b) => (a.date < b.date ? -1 : a.date > b.date ? 1 : 0))
  // Changed by the row callback below, so the rows must be built in printed order, with the
  // opening row evaluated before the first change. Opening 500, a purchase of 1000 and a payment
  // of 300 print 500, 1500 and 1200. A negative opening balance shows its size in the paid column.
  let balance = opening_balance
  return printPage(company, {
    title: `كشف حساب المورد ${supplier.name}`,
    facts: [['الهاتف', supplier.phone]],
    table: {
      columns: ['التاريخ', 'الحركة', 'المستند', 'مستحق للمورد', 'مدفوع', 'الرصيد'],
      rows: [
        [businessDate(created_at), 'رصيد افتتاحي', '', Math.max(0, balance), Math.max(0, -balance), balance],
        ...movements.map(({ date, label, document, due, paid }) => {
          balance = exactly(balance + due - paid)
          return [date, label, document, due, paid, balance]
        }),
      ],
    },
    totals: [['الرصيد المستحق للمورد', dinars(supplierBalance(company, supplier))]],
  })
}

/** The rest of an account may have a fraction. */
const paidAmount = number.refine((value) => value > 0, 'أدخل مبلغاً صحيحاً أكبر من صفر.')

/**
 * Pays on the account as a whole, not on one invoice, which is why purchase_id is null. The
 * payment method is not asked for; it follows from the type of the chosen treasury account.
 */
function pay(call: Call) {
  const { company } = call
  const supplier = supplierOf(call)
  const { payment_date, ...payment } = call.read(
    z.object({ amount: paidAmount, treasury_account_id: id, payment_date: date, document_number: text, note: text }),
  )
  // As the amount must be above zero, this also refuses any payment to a supplier whose balance is
  // zero or in the company's favour.
  if (payment.amount > supplierBalance(company, supplier)) throw conflict('المبلغ أكبر من المستحق للمورد.')
  const { type } = company.books.treasury.get(payment.treasury_account_id, 'الحساب المالي غير موجود.')
  paySupplier(
    company,
    {
      ...payment,
      supplier_id: supplier.id,
      purchase_id: null,
      date: payment_date,
      payment_method: type === 'cash' ? 'cash' : 'bank',
    },
    call.branchFor(),
  )
  return { id: supplier.id, message: 'تم تسجيل الدفعة.' }
}

function saleProducts(call: Call) {
  return suggestProducts(
    call,
    ({ sale_price }) => ({ sale_price }),
    (product, option) => ({ sale_price: salePrice(product, option) }),
  )
}

/**
 * Quantity and price are whole numbers of at least 1, so a sale's total is a whole number above
 * zero. The same product may stand on several lines; sellToSupplier adds them up when it checks
 * stock.
 */
export const supplierSaleLines = z
  .array(
    z.object({
      product_id: id,
      qty: z.int().min(1, 'أدخل كمية صحيحة لكل منتج.'),
      price: z.int().min(1, 'أدخل سعراً صحيحاً لكل منتج.'),
      variant_color: text,
    }),
  )
  .min(1, 'أضف منتجاً واحداً على الأقل.')

function sale(call: Call) {
  const supplier = supplierOf(call)
  const { items, note } = call.read(z.object({ items: supplierSaleLines, note: text }))
  const { id, invoice_no, total } = sellToSupplier(call, supplier, items, note)
  // Read after the sale so that the offset payment is already in it. If the company owed 1000 and
  // sold for 1500, remaining is -500 and supplier_receivable is 500.
  const remaining = supplierBalance(call.company, supplier)
  return {
    message: `تم تسجيل البيع ${invoice_no}.`,
    sale_id: id,
    invoice_no,
    grand_total: total,
    remaining,
    supplier_receivable: Math.max(0, -remaining),
  }
}

/**
 * Checks everything first, then writes the sale, the stock movements, two ledger entries and the
 * offset payment. Two pieces at 5000 that cost 3000 each move 10000 from payables to sales and
 * 6000 from inventory to cost of sales. Unlike pay, it sets no limit by the balance, so a sale may
 * leave the supplier owing the company.
 */
export function sellToSupplier(
  call: Call,
  supplier: Supplier,
  lines: z.infer<typeof supplierSaleLines>,
  note: string,
  branch_id = call.branchFor(),
): SupplierSale {
  const { company } = call
  const items = lines.map(({ product_id, variant_color, ...line }) => {
    const product = company.products.get(product_id, 'أحد المنتجات غير موجود.')
    return { ...line, product, option: optionOf(product, variant_color) }
  })
  for (const { product, option } of items) {
    // Lines for the same option are added together: 3 on one line and 4 on another need 7 in
    // stock. They are matched by object identity, so optionOf has to return the same object for
    // the same product and colour.
    const wanted = sum(items, (item) => (item.option === option ? item.qty : 0))
    if (optionQuantity(option, branch_id) < wanted) throw conflict(`الكمية المتوفرة من ${product.name} لا تكفي.`)
  }
  const total = sum(items, (item) => item.qty * item.price)
  const at = timestamp(company.now())
  // The number is taken from the row count before the new row is added, so the fifth sale gets
  // SS-00005. This relies on rows never being removed.
  const sale = salesOf(company).add({
    supplier_id: supplier.id,
    invoice_no: `SS-${String(salesOf(company).rows.length + 1).padStart(5, '0')}`,
    date: businessDate(at),
    total,
    products_label: items.map((item) => item.product.name).join('، '),
  })
  const description = `بيع للمورد ${supplier.name} ${sale.invoice_no}`
  for (const { product, option, qty } of items)
    moveStock(company, {
      product,
      option: option.name,
      branch_id,
      change: -qty,
      type: 'sale',
      description,
      user_id: call.user.id,
    })
  const booking = { description, branch_id, source: { type: 'supplier_sale', id: sale.id } }
  company.books.post({ ...booking, debit: 'payables', credit: 'sales', amount: total })
  const cost = sum(items, ({ product, option, qty }) => qty * costOf(product, option))
  company.books.post({ ...booking, debit: 'cost_of_sales', credit: 'inventory', amount: cost })
  // No treasury account is named because no money moves. The amount must equal the debit to
  // payables above, or the supplier's balance and the ledger would drift apart.
  company.supplierPayments.add({
    supplier_id: supplier.id,
    purchase_id: null,
    amount: total,
    date: sale.date,
    treasury_account_id: null,
    payment_method: 'offset',
    document_number: sale.invoice_no,
    note,
    voucher_id: null,
    created_at: at,
  })
  return sale
}
