/*
 * Fills a company's shipping records with a believable past, built from the orders it already has.
 * The order of steps matters: holders and statuses are altered first, then come paid settlements,
 * lists of parcels in transit and returns, and finally two open drafts. Later steps read what
 * earlier ones left in the shared shipping state, such as settledOrders, openReturns and the
 * stored manifests. Manifests and returns are added directly, without the checks that requests go
 * through.
 */
import { DAY_MS } from '../../../shared/baghdadTime'
import type { Company } from '../company/company'
import { groupBy, sum } from '../company/lists'
import type { Order } from '../company/records'
import { owedOn, paidOn, totalOf } from '../company/sales'
import { businessDate, timestamp } from '../company/time'
import { addManifest } from './manifests'
import { holderOf } from './parcels'
import { addReturn, isSameParty, type Party, type SettledRow, type ShipmentClass, shippingOf } from './records'

const SENDER = 'نور صباح'

/** The parcels of the past, as the shipping centre knows them. No money moves: what was paid is booked already. */
export function seedShipping(company: Company) {
  const { portalAgents, terms, settledOrders, openReturns } = shippingOf(company)
  // sendOut looks here to decide which agents' lists carry reports.
  for (const agentId of [1, 2, 3]) portalAgents.add(agentId)
  const agreed = { settlement_cycle: 'weekly', payment_method: 'cash', treasury_account_id: null } as const
  terms.set(1, {
    ...agreed,
    return_fee: 1_000,
    updated_by: 'زينب كاظم',
    updated_at: daysAgo(company, 30),
  })
  // Both calls change the orders themselves, so they come before the steps that group by holder
  // and status.
  enterAgentTwice(company)
  delaySomeParcels(company)

  const carried = company.orders.rows.filter((order) => holderOf(order) && !order.is_stock_locked)
  settlePaid(company, carried)
  sendOut(company, carried)
  reportReturns(company, carried)

  // What the first two carriers delivered lately is being settled.
  for (const carrierId of [1, 2]) {
    const party = { type: 'carrier', id: carrierId } as const
    // These conditions keep to orders that are still owed, not settled and not being returned, so
    // settlePaid and reportReturns must have run by now.
    const open = carried.filter(
      (order) =>
        order.branch_id === 1 &&
        order.carrier_id === carrierId &&
        owedOn(order) > 0 &&
        ['تم التوصيل', 'جاري الشحن'].includes(order.status) &&
        !settledOrders.has(order.id) &&
        !openReturns.has(order.id),
    )
    const chosen = open.slice(0, 9).map((order) => order.id)
    // Matched to the rows by place: the first five get a class, places 5 to 8 none. A draft with
    // more than five orders therefore shows unclassified rows and is not ready.
    const reported: ShipmentClass[] = ['واصل', 'واصل', 'مشكلة', 'واصل', 'راجع']
    addManifest(company, {
      kind: 'settlement',
      party,
      branch_id: 1,
      created_by: SENDER,
      order_ids: chosen,
      classes: new Map(chosen.flatMap((orderId, place) => (reported[place] ? [[orderId, reported[place]]] : []))),
      reference: `${businessDate(company.now()).slice(0, 4)}-${1140 + carrierId}`,
      created_at: daysAgo(company, carrierId * 5),
    })
  }
}

const daysAgo = (company: Company, days: number) => timestamp(company.now().getTime() - days * DAY_MS)

function enterAgentTwice(company: Company) {
  const { name = '', phone = '' } = company.agents.find(1) ?? {}
  const double = company.agents.add({ name, phone, active: true, carrier_id: null })
  const orders = company.orders.rows.filter((order) => order.agent_id === 1)
  // About a fifth of the first agent's orders move to the double. slice drops the fraction, so 12
  // orders give 2.4 and 2 are moved.
  for (const order of orders.slice(0, orders.length / 5)) order.agent_id = double.id
}

/** Some parcels have been on their way for suspiciously long. */
function delaySomeParcels(company: Company) {
  const forgotten = company.orders.rows.filter(
    (order) => order.status === 'تم التوصيل' && holderOf(order) && owedOn(order) > 0 && !order.payments.length,
  )
  // The last seven at most. They have no payments, so settlePaid passes them over and sendOut puts
  // them on a list.
  for (const order of forgotten.slice(-7)) {
    order.status = 'جاري الشحن'
    // The delivery entry has to go so that the history agrees with the status. The entry for the
    // departure stays, and daysOut counts from it.
    order.history = order.history.filter(({ details }) => details !== 'تم التوصيل')
  }
}

/**
 * holderOf makes a new object at each call, so its JSON text serves as the key. Carrier 2 in
 * branch 1 gives {"type":"carrier","id":2} 1, followed by the extra key if there is one.
 */
const byParty = (orders: readonly Order[], keyOf: (order: Order) => string = () => '') =>
  groupBy(orders, (order) => `${JSON.stringify(holderOf(order))} ${order.branch_id} ${keyOf(order)}`).values()

/** Every week each party settled what the customers had paid it. */
function settlePaid(company: Company, carried: readonly Order[]) {
  const { settledOrders, paidFees } = shippingOf(company)
  const lastPayment = (order: Order) => order.payments.at(-1)?.at ?? ''
  // Weeks are blocks of seven days counted from the epoch, not calendar weeks: day 15 falls in
  // block 2, with days 14 to 20.
  const week = (order: Order) => String(Math.floor(Date.parse(lastPayment(order)) / (7 * DAY_MS)))
  const paid = carried.filter((order) => order.status === 'تم التوصيل' && paidOn(order) > 0)
  const weeks = [...byParty(paid, week)].map((orders) => ({ orders, at: orders.map(lastPayment).sort().at(-1) ?? '' }))
  // Settlements are added oldest first, because reportReturns takes a party's last one as its most
  // recent.
  for (const { orders, at } of weeks.sort((a, b) => (a.at < b.at ? -1 : 1))) {
    // Rows are written as if nothing had been paid before: an order of 50,000 with 30,000 paid
    // gets 50,000 remaining and 30,000 allocated, which leaves 20,000 and makes the settlement
    // partial.
    const rows = new Map<number, SettledRow>()
    for (const order of orders) {
      // The customers paid for the delivery at the door.
      rows.set(order.id, { paid_amount: 0, remaining: totalOf(order), fee: 0, fee_due: 0, allocated: paidOn(order) })
      // The two marks take the order out of 'delivered_unsettled' and bring its fee_due to 0.
      settledOrders.add(order.id)
      paidFees.add(order.id)
    }
    addManifest(company, {
      kind: 'settlement',
      ...sharedBy(orders),
      classes: new Map(orders.map((order) => [order.id, 'واصل'])),
      created_at: at,
      date: businessDate(at),
      settlement: {
        at,
        by: SENDER,
        received: sum(orders, paidOn),
        fees: 0,
        payment_method: 'cash',
        treasury_account_id: orders[0]?.branch_id ?? null,
        rows,
      },
    })
  }
}

function sharedBy(orders: readonly Order[]) {
  // The first order speaks for the whole list, so the orders must share holder and branch, as the
  // groups from byParty do. An empty list or an order without a holder throws.
  const [first] = orders
  const party: Party | null = first ? holderOf(first) : null
  if (!first || !party) throw new Error('nobody carries these orders')
  return { party, branch_id: first.branch_id, created_by: SENDER, order_ids: orders.map((order) => order.id) }
}

/** What is on its way was handed over in lists; agents have reported on part of theirs. */
function sendOut(company: Company, carried: readonly Order[]) {
  // Applied by place within each agent's list: the first four orders have a report, later ones
  // none. Handover lists and agents outside the portal get no classes.
  const reported: ShipmentClass[] = ['واصل', 'واصل', 'مؤجل', 'راجع']
  // No extra key is given, so there is one list for each holder and branch.
  for (const orders of byParty(carried.filter((order) => order.status === 'جاري الشحن'))) {
    const shared = sharedBy(orders)
    const isAgent = shared.party.type === 'agent'
    const { portalAgents } = shippingOf(company)
    addManifest(company, {
      ...shared,
      kind: isAgent ? 'agent' : 'handover',
      classes: new Map(
        isAgent && portalAgents.has(shared.party.id)
          ? orders.flatMap(({ id }, place) => (reported[place] ? [[id, reported[place]]] : []))
          : [],
      ),
      created_at: orders[0]?.created_at ?? '',
    })
  }
}

/** Returned orders came back long ago; a few parcels are still expected or wait for somebody to look at them. */
function reportReturns(company: Company, carried: readonly Order[]) {
  const { manifests, openReturns } = shippingOf(company)
  // Finds the party's latest approved settlement, or null if it has none. This relies on
  // settlePaid having run.
  const settled = (party: Party) =>
    manifests.rows.findLast((manifest) => manifest.settlement && isSameParty(manifest.party, party))?.id ?? null
  const report = (order: Order, days: number) => {
    const party = holderOf(order) ?? { type: 'carrier', id: 1 }
    return addReturn(company, {
      order_id: order.id,
      manifest_id: settled(party),
      party,
      reported_at: daysAgo(company, days),
    })
  }
  const arrived = { received_by: SENDER, packaging_ok: true }
  for (const order of carried.filter((order) => order.status === 'راجع').slice(-15)) {
    const at = order.history.at(-1)?.at ?? order.created_at
    // The 0 days are a placeholder; reported_at is overwritten below with the time of the order's
    // last history entry.
    const parcel = report(order, 0)
    Object.assign(parcel, {
      ...arrived,
      state: 'closed',
      reported_at: at,
      received_at: at,
      closed_at: at,
      closed_by: 'حسين مهدي',
    })
    // addReturn registers the parcel as open, so a closed one has to be taken out again by hand.
    openReturns.delete(order.id)
  }
  const expected = carried.filter((order) => order.status === 'جاري الشحن' && order.carrier_id)
  // Reports go back 2, 4, 6 days and so on, up to 16 for the eighth parcel.
  for (const [place, order] of expected.slice(0, 8).entries()) {
    const parcel = report(order, 2 + place * 2)
    // Places 0, 3 and 6 are received, the others still awaited. Receipt one day ago falls after
    // even the newest report, which is two days old.
    if (place % 3 === 0) Object.assign(parcel, { ...arrived, state: 'received', received_at: daysAgo(company, 1) })
  }
}
