import { z } from 'zod'
import { rowsPage, search, sum } from '../company/lists'
import type { Carrier } from '../company/records'
import { owedOn } from '../company/sales'
import { timestamp } from '../company/time'
import { accountsInScope } from '../finance/accounts'
import type { Call } from '../http/call'
import { number, optionalId, text } from '../http/input'
import type { Group } from '../http/router'
import { agentPortal, agentProfile, duplicateAgents, listAgents, mergeAgents } from './agents'
import { agentReport, handover } from './handover'
import {
  addRows,
  createSettlement,
  isExecuted,
  issuesOf,
  listManifests,
  missingOrders,
  readManifest,
  removeRow,
  resolveCodes,
  saveSelections,
  showManifest,
  visibleManifests,
} from './manifests'
import {
  daysOut,
  daysSince,
  holderOf,
  inBucket,
  isHeldBy,
  overdueParcel,
  partyStats,
  shippingOrder,
  visibleOrders,
} from './parcels'
import { isSameParty, manifestNumber, type Party, partyName, shippingOf, termsOf } from './records'
import { closeReturn, listReturns, receiveReturn, returnDetails, showReturn, visibleReturns } from './returns'
import { approve, collections, printReceipt, receipts, receivedFrom, statement } from './settlements'

const BASE = '/api/v1/desktop/shipping-center'

/** The orders window, too, hands parcels over. */
const SENDERS = ['can_manage_shipping', 'manage_orders'] as const

export const shipping: Group = {
  ok: {
    [`GET ${BASE}/meta`]: ['can_see_shipping', meta],
    [`GET ${BASE}/overview`]: ['can_see_shipping', overview],
    [`GET ${BASE}/carriers`]: ['can_see_shipping', carriers],
    [`GET ${BASE}/carriers/{id}`]: ['can_see_shipping', carrierProfile],
    [`GET ${BASE}/carriers/{id}/settings`]: ['can_see_shipping', (call) => carrierSettings(call, carrierOf(call))],
    [`POST ${BASE}/carriers/{id}/settings`]: ['can_manage_shipping', saveCarrierSettings],
    [`GET ${BASE}/agents`]: ['can_see_shipping', listAgents],
    [`GET ${BASE}/agents/duplicates`]: ['can_see_shipping', duplicateAgents],
    [`POST ${BASE}/agents/merge`]: ['merge_delivery_agents', mergeAgents],
    [`GET ${BASE}/agents/{id}`]: ['can_see_shipping', agentProfile],
    [`GET ${BASE}/agents/{id}/portal`]: ['can_see_shipping', agentPortal],
    [`GET ${BASE}/{party:carriers|agents}/{id}/orders`]: ['can_see_shipping', partyOrders],
    [`GET ${BASE}/{party:carriers|agents}/{id}/statement`]: [
      'can_see_shipping',
      (call) => statement(call, partyOf(call)),
    ],
    [`POST ${BASE}/lookup`]: [[...SENDERS, 'can_see_shipping'], lookup],
    [`POST ${BASE}/agent-report`]: [SENDERS, agentReport],
    [`POST ${BASE}/handover`]: [SENDERS, handover],
    [`GET ${BASE}/manifests`]: ['can_see_shipping', listManifests],
    [`POST ${BASE}/manifests`]: ['can_manage_shipping', createSettlement],
    [`GET ${BASE}/manifests/{id}`]: ['can_see_shipping', readManifest],
    [`GET ${BASE}/manifests/{id}/missing`]: ['can_see_shipping', missingOrders],
    [`POST ${BASE}/manifests/{id}/rows`]: ['can_manage_shipping', addRows],
    [`POST ${BASE}/manifests/{id}/rows/{order}/remove`]: ['can_manage_shipping', removeRow],
    [`POST ${BASE}/manifests/{id}/selections`]: ['can_manage_shipping', saveSelections],
    [`POST ${BASE}/manifests/{id}/approve`]: [
      'can_manage_shipping',
      (call) => {
        call.need('pay_orders')
        return approve(call)
      },
    ],
    [`GET ${BASE}/receipts`]: ['can_see_shipping', receipts],
    [`GET ${BASE}/returns`]: ['can_see_shipping', listReturns],
    [`GET ${BASE}/returns/{id}`]: ['can_see_shipping', returnDetails],
    [`POST ${BASE}/returns/receive`]: ['can_manage_shipping', receiveReturn],
    [`POST ${BASE}/returns/{id}/close`]: ['can_manage_shipping', closeReturn],
    [`GET ${BASE}/overdue`]: ['can_see_shipping', overdue],
  },
  raw: { [`GET ${BASE}/receipts/{id}/print`]: ['can_see_shipping', printReceipt] },
}

function meta(call: Call) {
  const { carriers, agents } = call.company
  return {
    carriers: carriers.rows.map(({ id, name, phone, price }) => ({ id, name, phone, price })),
    agents: agents.rows
      .filter((agent) => agent.active)
      .map(({ id, name, phone, carrier_id }) => ({ id, name, phone, carrier_id })),
    treasury_accounts: accountsInScope(call).map(({ id, name, is_default }) => ({ id, name, is_default })),
    can_approve: call.can('can_manage_shipping') && call.can('pay_orders'),
    can_manage: call.can('can_manage_shipping'),
  }
}

const openManifests = (call: Call) => visibleManifests(call).filter((manifest) => !isExecuted(call.company, manifest))

function overview(call: Call) {
  const { company } = call
  const orders = visibleOrders(call).filter(holderOf)
  const withParty = (type: Party['type']) =>
    partyStats(
      company,
      orders.filter((order) => holderOf(order)?.type === type),
    )
  const { transit, delivered_unsettled } = partyStats(company, orders)
  const open = openManifests(call)
  const flagged = open.flatMap((manifest) => [
    ...[...manifest.classes].filter(([, reported]) => reported === 'مشكلة').map(([orderId]) => orderId),
    ...(manifest.kind === 'settlement' ? issuesOf(company, manifest).map((issue) => issue.order_id) : []),
  ])
  return {
    cards: {
      in_transit: { count: transit.count },
      delivered_unsettled,
      carriers_due: withParty('carrier').due,
      agents_due: withParty('agent').due,
      returns: { count: visibleReturns(call).filter(({ state }) => state !== 'closed').length },
      open_manifests: { count: open.length, flagged: new Set(flagged).size },
    },
  }
}

const carrierOf = (call: Call) => call.company.carriers.get(call.id(), 'شركة النقل غير موجودة.')
const asParty = ({ id }: Carrier): Party => ({ type: 'carrier', id })

const statsOf = (call: Call, party: Party) =>
  partyStats(
    call.company,
    visibleOrders(call).filter((order) => isHeldBy(order, party)),
  )

function carriers(call: Call) {
  const open = openManifests(call)
  return {
    rows: call.company.carriers.rows.map((carrier) => {
      const stats = statsOf(call, asParty(carrier))
      const open_manifests = open.filter(({ party }) => isSameParty(party, asParty(carrier))).length
      return { ...carrier, opening_balance: 0, stats, due: stats.due.amount, open_manifests }
    }),
  }
}

function carrierProfile(call: Call) {
  const { company } = call
  const carrier = carrierOf(call)
  const party = asParty(carrier)
  return {
    carrier,
    stats: statsOf(call, party),
    received_total: receivedFrom(call, party),
    balance: statement(call, party).balance,
    manifests: visibleManifests(call)
      .filter((manifest) => isSameParty(manifest.party, party))
      .reverse()
      .map((manifest) => showManifest(company, manifest)),
    statement: collections(call, party).map(({ order_id, amount, date, manifest }, index) => ({
      id: index + 1,
      date,
      invoice_id: order_id,
      action: 'settlement',
      amount,
      note: `تسديد بالكشف ${manifestNumber(manifest)}`,
    })),
  }
}

function carrierSettings({ company }: Call, { id, price, notes }: Carrier) {
  return { settings: { carrier_id: id, price, notes, ...termsOf(company, id) } }
}

const fee = number.refine((value) => Number.isInteger(value) && value >= 0, 'الأجرة غير صحيحة.')
const settingsBody = z.object({
  price: fee,
  return_fee: fee,
  settlement_cycle: z.enum(['daily', 'weekly', 'manifest']),
  payment_method: z.enum(['cash', 'bank']),
  treasury_account_id: optionalId,
  notes: text,
})

function saveCarrierSettings(call: Call) {
  const { company } = call
  const carrier = carrierOf(call)
  const { price, notes, ...terms } = call.read(settingsBody)
  if (terms.treasury_account_id) company.books.treasury.get(terms.treasury_account_id, 'الحساب المالي غير موجود.')
  Object.assign(carrier, { price, notes })
  const updated = { updated_by: call.user.name, updated_at: timestamp(company.now()) }
  shippingOf(company).terms.set(carrier.id, { ...terms, ...updated })
  return carrierSettings(call, carrier)
}

function partyOf(call: Call): Party {
  const party: Party = { type: call.word('party') === 'carriers' ? 'carrier' : 'agent', id: call.id() }
  partyName(call.company, party)
  return party
}

function partyOrders(call: Call) {
  const { company, query } = call
  const party = partyOf(call)
  const held = visibleOrders(call).filter((order) => isHeldBy(order, party))
  const found = search(inBucket(company, held, query.text('bucket') || 'all'), query.text('search'), (order) => {
    const { name, phone } = company.customers.get(order.customer_id)
    return `${order.id} ${name} ${phone} ${order.waybills.join(' ')}`
  })
  return rowsPage(query, found.reverse(), { show: (order) => shippingOrder(company, order) })
}

function lookup(call: Call) {
  const { found, missing } = resolveCodes(call)
  return { found: found.map(({ code, order }) => ({ ...shippingOrder(call.company, order), code })), missing }
}

/** What has waited longer than so many days, the longest first. */
function overdue(call: Call) {
  const { company } = call
  const days = call.query.number('days') ?? 7
  const late = inBucket(company, visibleOrders(call).filter(holderOf), 'transit').filter(
    (order) => daysOut(company, order) > days,
  )
  const parcels = late.map((order) => overdueParcel(company, order)).sort((a, b) => b.days_out - a.days_out)
  const returns = visibleReturns(call)
    .filter(({ state }) => state !== 'closed')
    .map((parcel) => {
      const { id, order_id, state, party_name, manifest_number, order_amount } = showReturn(call, parcel)
      const since = daysSince(company, parcel.received_at || parcel.reported_at)
      return { id, order_id, state, party_name, manifest_number, order_amount, days: since }
    })
    .filter((parcel) => parcel.days > days)
  const manifests = openManifests(call)
    .map((manifest) => ({
      ...showManifest(company, manifest),
      days: daysSince(company, manifest.created_at),
    }))
    .filter((manifest) => manifest.days > days)
  return {
    days,
    parcels: parcels.slice(0, 100),
    returns,
    manifests,
    counts: { parcels: parcels.length, returns: returns.length, manifests: manifests.length },
    amount: sum(late, owedOn),
  }
}
