import { optionQuantity } from './company/products'
import { purchaseTotal, supplierBalance } from './company/purchasing'
import { owedOn, paidOn, paymentStatusOf, totalOf } from './company/sales'
import type { Call } from './http/call'
import { Content } from './http/content'
import { notFound } from './http/refusal'
import type { Group } from './http/router'
import { productPicture } from './output/pictures'
import { type PrintedDocument, printPage } from './output/printPage'
import { spreadsheet } from './output/spreadsheet'

/** What the server answers with something other than JSON. */
export const pages: Group = {
  raw: {
    'GET /login': ['anybody', notice('تسجيل الدخول')],
    'GET /change-password': ['anybody', notice('تغيير كلمة المرور')],
    'GET /{folder:uploads|media}/{name:.+}': ['signed in', picture],
    'GET /static/{name:.+}': ['anybody', file],

    'GET /orders/print-invoices': ['can_see_orders', printOrders],
    'GET /purchases/print/{id}': ['can_manage_inventory', printPurchase],
    'GET /suppliers/statement/print/{id}': ['can_manage_suppliers', printSupplier],
    'GET /api/v1/desktop/inventory-activity/print': ['can_manage_inventory', notice('سجل حركة المخزون')],
    'GET /api/v1/desktop/stock-operations/{document:.+}/print': ['can_manage_inventory', notice('مستند مخزني')],
    'GET /api/v1/desktop/inventory-audits/{id}/print': ['inventory.audit.export', notice('تقرير الجرد')],
    'GET /api/v1/desktop/inventory-audits/{id}/xlsx': ['inventory.audit.export', stockSheet],

    // Pages of the web application that the client opens in the system's browser.
    'GET /orders/{id}': ['signed in', notice('طلب')],
    'GET /purchases/{page:new|edit/.+}': ['signed in', notice('فاتورة شراء')],
    'GET /inventory/{page:|report/.+|transfers/.+|smart-audit}': ['signed in', notice('المخزون')],
    'GET /wholesale/transfers': ['signed in', notice('تحويلات المخازن')],
    'GET /customers/orders/{id}': ['signed in', notice('طلبات العميل')],
    'GET /suppliers/{id}': ['signed in', notice('المورد')],
    'GET /employees/view-orders/{id}': ['signed in', notice('طلبات الموظف')],
  },
}

/** A page that says no more than what it stands for. */
function notice(title: string) {
  return ({ company, request }: Call) => printPage(company, { title, facts: [['الصفحة', request.path]] })
}

function file({ company, request }: Call) {
  const found = company.files.get(request.path)
  if (!found) throw notFound()
  return new Content(found.type, found.data)
}

/** An uploaded picture, or the drawn one of a product that has none. */
function picture(call: Call) {
  const [, product, option] = /^\/uploads\/products\/(\d+)(?:-(\d+))?\.png$/.exec(call.request.path) ?? []
  if (!product || call.company.files.has(call.request.path)) return file(call)
  return new Content('image/png', productPicture(Number(product), Number(option ?? 0)))
}

function printOrders({ company, query }: Call) {
  const documents = query
    .text('ids')
    .split(',')
    .map((id): PrintedDocument => {
      const order = company.orders.get(Number(id))
      const customer = company.customers.get(order.customer_id)
      return {
        title: `فاتورة رقم ${order.id}`,
        facts: [
          ['العميل', customer.name],
          ['الهاتف', customer.phone],
          ['العنوان', `${customer.city}، ${customer.address}`],
          ['الدفع', paymentStatusOf(order)],
        ],
        table: {
          columns: ['المنتج', 'الكمية', 'السعر', 'المجموع'],
          rows: order.items.map(({ product_id, option, quantity, price }) => [
            [company.products.get(product_id).name, option].filter(Boolean).join(' — '),
            quantity,
            price,
            quantity * price,
          ]),
        },
        totals: [
          ['الخصم', order.discount],
          ['الإجمالي', totalOf(order)],
          ['المسدد', paidOn(order)],
          ['المتبقي', owedOn(order)],
        ],
      }
    })
  return printPage(company, ...documents)
}

function printPurchase(call: Call) {
  const { company } = call
  const purchase = company.purchases.get(call.id())
  return printPage(company, {
    title: `فاتورة شراء ${purchase.invoice_no}`,
    facts: [
      ['المورد', company.suppliers.get(purchase.supplier_id).name],
      ['التاريخ', purchase.date],
    ],
    table: {
      columns: ['المنتج', 'الكمية', 'الكلفة'],
      rows: purchase.items.map((item) => [company.products.get(item.product_id).name, item.quantity, item.unit_cost]),
    },
    totals: [['الإجمالي', purchaseTotal(purchase)]],
  })
}

function printSupplier(call: Call) {
  const { company } = call
  const supplier = company.suppliers.get(call.id())
  const purchases = company.purchases.rows.filter((purchase) => purchase.supplier_id === supplier.id)
  return printPage(company, {
    title: `كشف حساب ${supplier.name}`,
    table: {
      columns: ['الفاتورة', 'التاريخ', 'المبلغ'],
      rows: purchases.map((purchase) => [purchase.invoice_no, purchase.date, purchaseTotal(purchase)]),
    },
    totals: [['الرصيد', supplierBalance(company, supplier)]],
  })
}

/** Every spreadsheet holds the stock list until its group makes one of its own. */
function stockSheet({ company }: Call) {
  const rows = company.products.rows
    .slice(0, 1000)
    .flatMap((product) => product.options.map((option) => [product.name, option.name, optionQuantity(option, null)]))
  return spreadsheet([['المنتج', 'اللون', 'الكمية'], ...rows])
}
