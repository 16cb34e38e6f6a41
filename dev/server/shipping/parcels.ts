/*
 * Works out who holds a parcel, what is still owed for it and in which group an order stands. It
 * reads the orders together with the shipping records of open returns, settled orders and kept
 * fees, and changes none of them. An open return outweighs the order's own status in several
 * places, so a parcel on its way back is not counted as in transit or as money still held.
 */
import { DAY_MS } from '../../../shared/baghdadTime'
import type { Company } from '../company/company'
import { sum } from '../company/lists'
import type { Order } from '../company/records'
import { isLive, owedOn, paidOn, paymentStatusOf, totalOf } from '../company/sales'
import type { Call } from '../http/call'
import { isSameParty, type Manifest, manifestNumber, type Party, shippingOf } from './records'

/** Who holds an order's parcel. An agent beside a carrier is that carrier's driver. */
export function holderOf({ carrier_id, agent_id }: Pick<Order, 'carrier_id' | 'agent_id'>): Party | null {
  if (carrier_id) return { type: 'carrier', id: carrier_id }
  return agent_id ? { type: 'agent', id: agent_id } : null
}

export function isHeldBy(order: Order, party: Party) {
  const holder = holderOf(order)
  // An order with neither carrier nor agent belongs to nobody. One with carrier 2 and agent 7 is
  // held by carrier 2, so asking for agent 7 gives false.
  return holder !== null && isSameParty(holder, party)
}

/** The orders of the branch in which the user works. */
export const visibleOrders = (call: Call) => call.company.orders.rows.filter((order) => call.sees(order.branch_id))

export function shippingOrder(company: Company, order: Order) {
  const { openReturns, paidFees } = shippingOf(company)
  const customer = company.customers.get(order.customer_id)
  const carrier = company.carriers.find(order.carrier_id)
  // A delivery fee of 0 counts as not set and falls back to the carrier's price: 0 with a price of
  // 5,000 gives 5,000. The fee stays visible after the party has kept it, while fee_due drops to
  // 0.
  const fee = order.delivery_fee || (carrier?.price ?? 0)
  return {
    id: order.id,
    customer_name: customer.name,
    customer_phone: customer.phone,
    customer_city: customer.city,
    customer_address: customer.address,
    total: totalOf(order),
    paid_amount: paidOn(order),
    remaining: owedOn(order),
    status: order.status,
    shipping_status: openReturns.has(order.id) ? 'مرتجع' : order.status,
    payment_status: paymentStatusOf(order),
    shipping_company_id: order.carrier_id,
    shipping_company: carrier?.name ?? '',
    delivery_agent_id: order.agent_id,
    delivery_agent: company.agents.find(order.agent_id)?.name ?? '',
    waybills: order.waybills,
    fee,
    fee_due: paidFees.has(order.id) ? 0 : fee,
    created_at: order.created_at,
  }
}

const isDue = (order: Order) => order.status === 'تم التوصيل' && owedOn(order) > 0

/** Where an order stands between its party and the company. */
const BUCKETS: Record<string, (company: Company, order: Order) => boolean> = {
  // The groups overlap, so their counts must not be added up: a delivered, unpaid order is in
  // 'all' and 'due', and in 'delivered_unsettled' too until a settlement lists it as delivered.
  all: () => true,
  transit: (company, order) => order.status === 'جاري الشحن' && !shippingOf(company).openReturns.has(order.id),
  delivered_unsettled: (company, order) => isDue(order) && !shippingOf(company).settledOrders.has(order.id),
  due: (_company, order) => isDue(order),
  returned: (company, order) => order.status === 'راجع' || shippingOf(company).openReturns.has(order.id),
}

/**
 * An unknown bucket name such as 'late' gives an empty list, because the optional call yields
 * undefined for each order.
 */
export const inBucket = (company: Company, orders: readonly Order[], bucket: string) =>
  orders.filter((order) => BUCKETS[bucket]?.(company, order))

export function partyStats(company: Company, orders: readonly Order[]) {
  // Amounts are what is still owed unless another measure is passed; 'all' and 'returned' use the
  // orders' full value.
  const figures = (bucket: string, amountOf = owedOn) => {
    const found = inBucket(company, orders, bucket)
    return { count: found.length, amount: sum(found, amountOf) }
  }
  return {
    total: figures('all', totalOf),
    transit: figures('transit'),
    delivered_unsettled: figures('delivered_unsettled'),
    due: figures('due'),
    returned: figures('returned', totalOf),
  }
}

/** Shipped or delivered, and somebody still holds its money. */
export const isHeldUnpaid = (company: Company, order: Order) =>
  isLive(order) &&
  owedOn(order) > 0 &&
  ['جاري الشحن', 'تم التوصيل'].includes(order.status) &&
  !shippingOf(company).openReturns.has(order.id)

/**
 * Part days are dropped, so 36 hours count as 1. A moment in the future gives 0 instead of a
 * negative number.
 */
export const daysSince = (company: Company, moment: string) =>
  Math.max(0, Math.floor((company.now().getTime() - Date.parse(moment)) / DAY_MS))

/** Whole days since the parcel left. */
export const daysOut = (company: Company, order: Order) =>
  daysSince(company, order.history.findLast(({ details }) => details === 'جاري الشحن')?.at ?? order.created_at)

/** Another settlement in preparation that lists the order. */
export const openSettlementWith = (company: Company, orderId: number, except?: Manifest) =>
  shippingOf(company).manifests.rows.find(
    (other) =>
      other !== except && other.kind === 'settlement' && !other.settlement && other.order_ids.includes(orderId),
  )

export function overdueParcel(company: Company, order: Order, except?: Manifest) {
  // A caller working on a manifest passes it as the exception, so that in_manifest names a
  // different draft or stays empty.
  const other = openSettlementWith(company, order.id, except)
  return {
    ...shippingOrder(company, order),
    days_out: daysOut(company, order),
    in_manifest: other ? manifestNumber(other) : '',
  }
}
