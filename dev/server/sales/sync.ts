import { z } from 'zod'
import { posSaleSchema } from '../../../shared/offline'
import { owedOn, payOrder, takeGoods } from '../company/sales'
import { timestamp } from '../company/time'
import type { Call } from '../http/call'
import { id, key, optionalId, text } from '../http/input'
import type { Group } from '../http/router'
import { sellToSupplier, supplierSaleLines } from '../purchases/suppliers'
import { soldFromDevice, stockParts } from './deviceStock'
import { sellOnce } from './pos'

/** Sales that were made while the server could not be reached. */
export const sync: Group = {
  success: {
    'POST /api/v1/desktop/sync/pos-sale': ['view_pos', posSale],
    'POST /api/v1/desktop/sync/supplier-sale': ['can_manage_suppliers', supplierSale],
  },
}

const operation = z.object({ device_id: key, operation_id: key, branch_id: optionalId })
const posSaleBody = operation.extend({
  sale: posSaleSchema,
  created_at: z.int().min(0),
  local_invoice_no: text,
  reservations: stockParts.min(1),
})

function posSale(call: Call) {
  const { company, user } = call
  const body = call.read(posSaleBody)
  const { operation_id, sale } = body
  return call.once(`sale ${operation_id}`, body, () => {
    const account = sale.accountId && company.books.treasury.get(sale.accountId, 'الحساب المالي غير موجود.')
    const release = soldFromDevice(call, body.device_id, sale.items, body.reservations)
    const at = timestamp(body.created_at)
    // The point of sale may have made this very invoice already: then only its answer was lost.
    const { invoice_id } = sellOnce(call, operation_id, {
      customer_id: sale.customerId,
      branch_id: call.branchFor(body.branch_id),
      user_id: user.id,
      items: sale.items.map(({ product_id, qty, price, variant_color }) => ({
        product_id,
        quantity: qty,
        price,
        option: variant_color ?? '',
      })),
      discount: sale.discount,
      note: body.local_invoice_no,
      at,
    })
    release()
    const order = company.orders.get(invoice_id)
    // The branch itself had too few of the goods until the device's came back.
    if (order.is_stock_locked) takeGoods(company, order, at)
    const amount = owedOn(order)
    if (account && amount)
      payOrder(company, order, [{ treasury_account_id: account.id, amount }], { user_id: user.id, at })
    return { invoice_no: String(invoice_id) }
  })
}

const supplierSaleBody = operation.extend({
  supplier_id: id,
  items: supplierSaleLines,
  note: text,
  reservations: stockParts.min(1).optional(),
})

function supplierSale(call: Call) {
  const body = call.read(supplierSaleBody)
  return call.once(body.operation_id, body, () => {
    const supplier = call.company.suppliers.get(body.supplier_id, 'المورد غير موجود.')
    if (body.reservations) soldFromDevice(call, body.device_id, body.items, body.reservations)()
    const branchId = call.branchFor(body.branch_id)
    return { invoice_no: sellToSupplier(call, supplier, body.items, body.note, branchId).invoice_no }
  })
}
