import { purchaseTotal } from './company/purchasing'
import { owedOn, paidOn, paymentStatusOf, totalOf } from './company/sales'
import type { Call } from './http/call'
import { Content } from './http/content'
import { notFound } from './http/refusal'
import type { Group } from './http/router'
import { productPicture } from './output/pictures'
import { dinars, type PrintedDocument, printPage, webPage } from './output/printPage'
import { purchaseRow } from './purchases/purchases'

/** What the server answers with something other than JSON. */
export const pages: Group = {
  raw: {
    'GET /login': ['anybody', notice('تسجيل الدخول')],
    'GET /change-password': ['anybody', notice('تغيير كلمة المرور')],
    'GET /{folder:uploads|media}/{name:.+}': ['signed in', picture],
    'GET /static/{name:.+}': ['anybody', file],

    'GET /orders/print-invoices': ['can_see_orders', printOrders],
    'GET /purchases/print/{id}': ['can_manage_inventory', printPurchase],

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

const PURCHASE_STATES = { draft: 'مسودة', confirmed: 'مستلمة', cancelled: 'ملغاة' }

/** A page that says no more than what it stands for. */
function notice(title: string) {
  return () => webPage(title, `<h1>${title}</h1><p>هذه الصفحة في تطبيق الويب، ولا يعرضها خادم التطوير.</p>`)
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
          ['التاريخ', order.created_at],
          ['الفرع', company.branches.get(order.branch_id).name],
          ['البائع', company.userName(order.user_id)],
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
          ['الخصم', order.discount ? dinars(order.discount) : null],
          ['الإجمالي', dinars(totalOf(order))],
          ['المسدد', dinars(paidOn(order))],
          ['المتبقي', dinars(owedOn(order))],
        ],
      }
    })
  return printPage(company, ...documents)
}

function printPurchase(call: Call) {
  const { company } = call
  const purchase = company.purchases.get(call.id())
  const { date, branch_id, supplier_invoice_no, notes, items, discount, shipping } = purchase
  const row = purchaseRow(company, purchase)
  return printPage(company, {
    title: `فاتورة شراء ${row.invoice_no}`,
    facts: [
      ['المورد', row.supplier],
      ['التاريخ', date],
      ['الفرع', company.branches.get(branch_id).name],
      ['الحالة', PURCHASE_STATES[purchase.status]],
      ['رقم فاتورة المورد', supplier_invoice_no],
      ['ملاحظات', notes],
    ],
    table: {
      columns: ['المنتج', 'الكمية', 'الكلفة', 'المجموع'],
      rows: items.map(({ product_id, option, quantity, unit_cost }) => [
        [company.products.get(product_id).name, option].filter(Boolean).join(' — '),
        quantity,
        unit_cost,
        quantity * unit_cost,
      ]),
    },
    totals: [
      ['الخصم', discount ? dinars(discount) : null],
      ['النقل والمصاريف', shipping ? dinars(shipping) : null],
      ['الإجمالي', dinars(purchaseTotal(purchase))],
      ['المسدد', dinars(row.paid_total)],
      ['المتبقي', dinars(row.remaining_total)],
    ],
  })
}
