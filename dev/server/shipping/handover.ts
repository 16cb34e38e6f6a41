/*
 * Hands orders over to a delivery agent or a carrier and records this in a manifest. Both calls go
 * through giveTo(), which looks at the whole list and refuses it if one order cannot go, before it
 * assigns orders and changes their status. An agent's report first searches for a matching
 * manifest and returns that one, so asking twice does not hand the orders over twice. A handover
 * to a carrier makes a new manifest each time.
 */
import { z } from 'zod'
import type { Order } from '../company/records'
import { isLive, takeGoods } from '../company/sales'
import type { Call } from '../http/call'
import { id } from '../http/input'
import { conflict, notFound } from '../http/refusal'
import { note } from '../sales/orders'
import { addManifest, visibleManifests } from './manifests'
import { isSameParty, manifestNumber, type Party, partyName } from './records'

const orderIds = z.array(id).min(1, 'اختر طلباً واحداً على الأقل.').max(500)

/** Gives parcels to a party and sends them on their way. */
function giveTo(call: Call, party: Party, order_ids: number[]) {
  const { company } = call
  const name = partyName(company, party)
  // Repeated ids are dropped, so 7, 7, 9 gives two orders and no order is noted twice. An order
  // that the user may not see is answered like a missing one.
  const orders = [...new Set(order_ids)].map((orderId) => {
    const order = company.orders.find(orderId)
    if (!order || !call.sees(order.branch_id)) throw notFound(`الطلب #${orderId} غير موجود.`)
    return order
  })
  // hasGoods() has to stay last: it may take stock, which must not happen for an order that is no
  // longer live or is already delivered.
  const refused = orders.filter((order) => !isLive(order) || order.status === 'تم التوصيل' || !hasGoods(call, order))
  if (refused.length)
    throw conflict(`لا يمكن تسليم الطلبات: ${refused.map((order) => `#${order.id} (${whyNot(order)})`).join('، ')}.`)
  for (const order of orders) {
    const carrier = party.type === 'carrier' ? party.id : null
    // Another carrier's waybills mean nothing to the new one.
    if (order.carrier_id !== carrier) order.waybills = []
    // Has to follow the waybill check, which needs the old carrier. One of the two ids is set and
    // the other cleared, so an order is with a carrier or an agent, not both.
    Object.assign(order, { carrier_id: carrier, agent_id: party.type === 'agent' ? party.id : null })
    // An order already on its way gets no second status note, but the handover itself is noted
    // each time.
    if (order.status !== 'جاري الشحن') {
      order.status = 'جاري الشحن'
      note(call, order, 'تغيير الحالة', order.status)
    }
    note(call, order, 'تسليم للتوصيل', name)
  }
  return addManifest(company, {
    kind: party.type === 'agent' ? 'agent' : 'handover',
    party,
    branch_id: call.branchId,
    created_by: call.user.name,
    order_ids: orders.map((order) => order.id),
  })
}

const whyNot = (order: Order) => (order.is_stock_locked ? 'مقفل بانتظار المخزون' : order.status)

/** An order that waited for its goods, or was postponed, takes them now if they are there. */
function hasGoods(call: Call, order: Order) {
  // More than a test: a locked order tries to take its goods here, and the lock is then read again
  // to see whether that worked.
  if (order.is_stock_locked) takeGoods(call.company, order)
  return !order.is_stock_locked
}

export function agentReport(call: Call) {
  const { agent_id, order_ids } = call.read(z.object({ agent_id: id, order_ids: orderIds }))
  const party = { type: 'agent', id: agent_id } as const
  // The sequence of the ids does not matter, but each order must still be on its way. Once one of
  // them has been delivered or returned, the old manifest no longer fits and giveTo() decides.
  const same = visibleManifests(call).find(
    (manifest) =>
      manifest.kind === 'agent' &&
      isSameParty(manifest.party, party) &&
      manifest.order_ids.length === order_ids.length &&
      order_ids.every(
        (orderId) => manifest.order_ids.includes(orderId) && call.company.orders.get(orderId).status === 'جاري الشحن',
      ),
  )
  const report = same ?? giveTo(call, party, order_ids)
  const message = `كشف المندوب ${manifestNumber(report)}`
  return { report_id: report.id, report_number: manifestNumber(report), already_exists: same !== undefined, message }
}

export function handover(call: Call) {
  const { carrier_id, order_ids } = call.read(z.object({ carrier_id: id, order_ids: orderIds }))
  const manifest = giveTo(call, { type: 'carrier', id: carrier_id }, order_ids)
  const number = manifestNumber(manifest)
  return { report_id: manifest.id, report_number: number, message: `تم إنشاء كشف التسليم ${number}` }
}
