/*
 * Takes a returned parcel from awaiting through received to closed, and its goods back into stock
 * at the end. receiveReturn and closeReturn each accept one state, so the steps cannot be skipped
 * or repeated. The record stays in the returns table for good, while openReturns holds it by order
 * id just until it is closed; other shipping code reads that map to tell whether an order is on
 * its way back.
 */
import { z } from 'zod'
import { search } from '../company/lists'
import { optionOf } from '../company/products'
import { endOrder, isLive, totalOf } from '../company/sales'
import { timestamp } from '../company/time'
import type { Call } from '../http/call'
import { flag, id, text } from '../http/input'
import { conflict, forbidden, invalid, notFound } from '../http/refusal'
import { mayWriteOff, writeOffDamage } from '../inventory/stockOperations'
import { note, orderByCode } from '../sales/orders'
import { manifestNumber, type ParcelReturn, partyName, shippingOf } from './records'

/**
 * The order's branch decides who sees a return, not the return's own branch_id, which closing sets
 * to the branch that takes the goods.
 */
const isVisible = (call: Call, { order_id }: ParcelReturn) => call.sees(call.company.orders.get(order_id).branch_id)

export const visibleReturns = (call: Call) =>
  shippingOf(call.company).returns.rows.filter((parcel) => isVisible(call, parcel))

function returnOf(call: Call, returnId = call.id()) {
  const parcel = shippingOf(call.company).returns.find(returnId)
  if (!parcel || !isVisible(call, parcel)) throw notFound('المرتجع غير موجود.')
  return parcel
}

export function showReturn({ company }: Call, parcel: ParcelReturn) {
  // Both are kept out of the plain fields: party is flattened into three fields below, and damaged
  // is a Map, which JSON would turn into an empty object.
  const { party, damaged, ...fields } = parcel
  const order = company.orders.get(parcel.order_id)
  const customer = company.customers.get(order.customer_id)
  const manifest = shippingOf(company).manifests.find(parcel.manifest_id)
  const items = order.items.map(({ id, product_id, option, quantity }) => ({
    item_id: id,
    product_id,
    name: company.products.get(product_id).name,
    variant: option,
    quantity,
  }))
  return {
    ...fields,
    manifest_number: manifest ? manifestNumber(manifest) : '',
    party_type: party.type,
    party_id: party.id,
    party_name: partyName(company, party),
    order_amount: totalOf(order),
    customer_name: customer.name,
    customer_city: customer.city,
    order_status: order.status,
    waybills: order.waybills,
    inspection:
      parcel.state === 'closed'
        ? items.map((item) => {
            // An item without an entry had no damage. Of 5 pieces with 2 broken, 3 are sellable.
            const broken = damaged.get(item.item_id) ?? 0
            return { ...item, damaged: broken, sellable: item.quantity - broken }
          })
        : [],
    items,
    branches: company.branches.rows.filter((branch) => branch.is_active).map(({ id, name }) => ({ id, name })),
  }
}

export function listReturns(call: Call) {
  const all = visibleReturns(call)
  // Works on the full visible list, so the counts below stay the same whatever state or search is
  // asked for.
  const inState = (state: string) => all.filter((parcel) => parcel.state === state)
  const rows = inState(call.query.text('state') || 'awaiting').map((parcel) => {
    // Items and branches are needed for one return's details and are left out of list rows.
    const { items, branches, ...row } = showReturn(call, parcel)
    return row
  })
  return {
    rows: search(
      rows.reverse(),
      call.query.text('search'),
      (row) => `${row.order_id} ${row.party_name} ${row.customer_name} ${row.waybills.join(' ')}`,
    ),
    counts: {
      awaiting: inState('awaiting').length,
      received: inState('received').length,
      closed: inState('closed').length,
    },
  }
}

export const returnDetails = (call: Call) => ({
  item: showReturn(call, returnOf(call)),
  can_writeoff: mayWriteOff(call),
})

export function receiveReturn(call: Call) {
  const { return_id, code } = call.read(z.object({ return_id: id.optional(), code: text }))
  // A given return_id goes before the code. The code is looked up among open returns, so a closed
  // one is not found this way, while one received earlier is found and refused by the state check.
  const parcel = return_id
    ? returnOf(call, return_id)
    : shippingOf(call.company).openReturns.get(orderByCode(call, code)?.id ?? 0)
  if (!parcel) throw notFound('لا يوجد مرتجع بانتظار الاستلام بهذا الباركود.')
  if (parcel.state !== 'awaiting') throw conflict(`مرتجع الطلب #${parcel.order_id} مستلم مسبقاً.`)
  Object.assign(parcel, {
    state: 'received',
    received_at: timestamp(call.company.now()),
    received_by: call.user.name,
  })
  return { item: showReturn(call, parcel) }
}

/**
 * A missing or malformed branch becomes 0 and is refused later with the message about choosing a
 * branch. Undamaged items are left out of lines, as a damaged count starts at 1.
 */
const inspection = z.object({
  branch_id: id.catch(0),
  packaging_ok: flag,
  note: text,
  lines: z.array(z.object({ item_id: id, damaged: z.int().min(1) })),
})

/** Takes the goods back into a branch, and what is broken out of its stock again. */
export function closeReturn(call: Call) {
  const { company, user } = call
  const parcel = returnOf(call)
  const { branch_id, lines, ...findings } = call.read(inspection)
  if (parcel.state !== 'received')
    throw conflict(parcel.state === 'closed' ? 'المرتجع مغلق مسبقاً.' : 'سجّل استلام المرتجع أولاً.')
  const branch = company.branches.find(branch_id)
  if (!branch?.is_active) throw invalid('اختر الفرع الذي يستلم البضاعة.')
  if (lines.length && !mayWriteOff(call)) throw forbidden('تسجيل التالف يحتاج صلاحية سندات التلف.')
  const order = company.orders.get(parcel.order_id)
  // The lines are checked before anything changes, so a wrong one, say 3 broken out of 2, refuses
  // the request while the order and stock are still untouched.
  const broken = lines.map(({ item_id, damaged }) => {
    const item = order.items.find((item) => item.id === item_id)
    if (!item || damaged > item.quantity) throw invalid('الكمية التالفة أكبر من الكمية المرتجعة.')
    return { item, damaged }
  })

  // Somebody may have returned the order by hand meanwhile; its goods are back then.
  if (isLive(order)) endOrder(company, order, 'راجع', { branch_id: branch.id, user_id: user.id })
  // This has to follow endOrder: the returned pieces must be back in the branch before the broken
  // ones are taken out of it.
  parcel.writeoffs = broken.map(({ item, damaged }) => {
    const product = company.products.get(item.product_id)
    const option = optionOf(product, item.option)
    return writeOffDamage(call, branch.id, { product, option, quantity: damaged, reason: `مرتجع الطلب #${order.id}` })
  })
  // findings carries packaging_ok and note. Until now branch_id was that of the order; from here
  // on it names the branch that took the goods.
  Object.assign(parcel, {
    ...findings,
    state: 'closed',
    branch_id: branch.id,
    damaged: new Map(lines.map(({ item_id, damaged }) => [item_id, damaged])),
    closed_at: timestamp(company.now()),
    closed_by: user.name,
  })
  // If the entry stayed, shippingOrder would go on showing the order as being returned, and
  // scanning its code would still find this closed parcel.
  shippingOf(company).openReturns.delete(order.id)
  note(call, order, 'إغلاق المرتجع', branch.name)
  return { item: showReturn(call, parcel) }
}
