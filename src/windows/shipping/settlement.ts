import type { ShipmentClass } from '../../api/kestav/shipping'

type SettledOrder = { id: number; remaining: number }

/** What each delivered order gets of the money received: what was entered for it, at most what it still owes. */
export function buildDeliveredAllocation<Order extends SettledOrder>(
  orders: readonly Order[],
  classOf: (order: Order) => ShipmentClass | '',
  entered: Readonly<Record<string, number>>,
): Record<string, number> {
  const delivered = orders.filter((order) => classOf(order) === 'واصل')
  return Object.fromEntries(
    delivered.map(({ id, remaining }) => [String(id), Math.min(entered[String(id)] ?? remaining, remaining)]),
  )
}

/** By the UTC clock: before three in the morning it is still yesterday in Baghdad. */
export const todayIsoDate = (): string => new Date().toISOString().slice(0, 10)
