/*
 * Shows delivery agents with their parcels and the money they hold, and finds and merges duplicate
 * records of one agent. The figures are derived at each call from orders, claims and settlements.
 * The list of duplicates and the merge share the same grouping and the same blocker test, and the
 * merge runs both again, so a choice made from an outdated list is refused. Merging redirects
 * references and deactivates the extra records, but deletes none.
 */
import { z } from 'zod'
import { groupBy, sum } from '../company/lists'
import type { DeliveryAgent } from '../company/records'
import { owedOn } from '../company/sales'
import type { Call } from '../http/call'
import { id } from '../http/input'
import { conflict } from '../http/refusal'
import { claimsOf, showManifest, visibleManifests } from './manifests'
import { isHeldBy, partyStats, visibleOrders } from './parcels'
import { isSameParty, type Party, shippingOf } from './records'
import { receivedFrom, statement } from './settlements'

/**
 * Makes a new object at each call, so parties have to be compared with isSameParty() and not with
 * ===.
 */
const party = (agentId: number): Party => ({ type: 'agent', id: agentId })

function showAgent({ company }: Call, agent: DeliveryAgent) {
  const { id, name, phone, active } = agent
  const carrier = company.carriers.find(agent.carrier_id)?.name ?? ''
  return { id, name, phone, active, carrier, has_portal: shippingOf(company).portalAgents.has(id) }
}

/**
 * Goes through the visible orders once for each agent, so the work for listAgents() grows with
 * agents times orders.
 */
const statsOf = (call: Call, agentId: number) =>
  partyStats(
    call.company,
    visibleOrders(call).filter((order) => isHeldBy(order, party(agentId))),
  )

export const listAgents = (call: Call) => ({
  rows: call.company.agents.rows.map((agent) => ({ ...showAgent(call, agent), stats: statsOf(call, agent.id) })),
})

/** What the agent says that he has collected. */
function claimed(call: Call, agentId: number) {
  // Each claim is a pair of order id and reported status. The amount adds up what is owed on the
  // delivered orders now, not a sum that the agent named.
  const claims = [...claimsOf(call, party(agentId))]
  const delivered = claims.filter(([, reported]) => reported === 'واصل')
  return { claims, delivered, amount: sum(delivered, ([orderId]) => owedOn(call.company.orders.get(orderId))) }
}

export function agentProfile(call: Call) {
  const { company } = call
  const agent = company.agents.get(call.id(), 'المندوب غير موجود.')
  const { delivered, amount } = claimed(call, agent.id)
  // Money from settlements that is still open, kept apart from mere claims. Custody is both
  // together: 50,000 claimed and 20,000 outstanding give 70,000.
  const settled_outstanding = statement(call, party(agent.id)).balance
  return {
    agent: showAgent(call, agent),
    stats: statsOf(call, agent.id),
    custody: {
      claimed_count: delivered.length,
      claimed_amount: amount,
      settled_outstanding,
      received_total: receivedFrom(call, party(agent.id)),
      in_custody: amount + settled_outstanding,
    },
    manifests: visibleManifests(call)
      .filter((manifest) => isSameParty(manifest.party, party(agent.id)))
      .reverse()
      .map((manifest) => showManifest(company, manifest)),
  }
}

export function agentPortal(call: Call) {
  const agent = call.company.agents.get(call.id(), 'المندوب غير موجود.')
  const { claims, amount } = claimed(call, agent.id)
  // A status that nobody reported is missing from the counts and not 0. Two claims of one status
  // and one of another give two keys, with 2 and 1.
  const counts = [...groupBy(claims, ([, reported]) => reported)].map(([reported, rows]) => [reported, rows.length])
  return {
    count: claims.length,
    counts: Object.fromEntries(counts),
    amount,
    can_approve: call.can('can_manage_shipping') && call.can('pay_orders'),
  }
}

/** Records that seem to be one person: same name, same phone. */
function duplicateGroups(call: Call) {
  const active = call.company.agents.rows.filter((agent) => agent.active)
  // Name and phone must match to the letter, so a differing space or digit keeps two records
  // apart. Inactive agents are left out, which also removes merged ones from later lists.
  return [...groupBy(active, ({ name, phone }) => `${name} ${phone}`).values()].filter((agents) => agents.length > 1)
}

/** What stands against moving an agent's orders to another record. */
function blockerOf(call: Call, agent: DeliveryAgent) {
  // A settlement manifest that has not been settled yet blocks the merge. No blocker is an empty
  // string, which the callers test as false.
  const hasOpenSettlement = shippingOf(call.company).manifests.rows.some(
    ({ kind, settlement, party: with_ }) => kind === 'settlement' && !settlement && isSameParty(with_, party(agent.id)),
  )
  return hasOpenSettlement ? 'له كشف تسوية لم يُعتمد بعد' : ''
}

export function duplicateAgents(call: Call) {
  const { company } = call
  // The first agent of a group in table order becomes the primary. Groups hold at least two
  // agents, so the fallbacks for a missing primary only satisfy the type checker.
  const rows = duplicateGroups(call).map(([primary, ...others]) => {
    const duplicates = others.map((agent) => ({
      id: agent.id,
      invoices: company.orders.rows.filter((order) => order.agent_id === agent.id).length,
      has_login: shippingOf(company).portalAgents.has(agent.id),
      blocker: blockerOf(call, agent),
    }))
    // One blocked duplicate turns can_merge off for the whole group, whereas mergeAgents() tests
    // only the duplicates it was asked to merge.
    return {
      branch_id: null,
      name: primary?.name ?? '',
      phone: primary?.phone ?? '',
      primary_id: primary?.id ?? 0,
      can_merge: call.can('merge_delivery_agents') && duplicates.every((agent) => !agent.blocker),
      duplicates,
    }
  })
  return { rows }
}

export function mergeAgents(call: Call) {
  const { company } = call
  const { primary_id, duplicate_ids } = call.read(z.object({ primary_id: id, duplicate_ids: z.array(id).min(1) }))
  // Only the first record of a group is accepted as primary. Otherwise no group is found, and the
  // first duplicate already ends in a conflict.
  const group = duplicateGroups(call).find(([primary]) => primary?.id === primary_id)
  const duplicates = duplicate_ids.map((agentId) => {
    const agent = group?.find((agent) => agent.id === agentId && agentId !== primary_id)
    if (!agent) throw conflict('لم تعد هذه السجلات مكررة؛ حدّث القائمة.')
    return agent
  })
  // The last check before anything is written, so a refused merge leaves orders, manifests and
  // agents as they were.
  const blocker = duplicates.map((agent) => blockerOf(call, agent)).find(Boolean)
  if (blocker) throw conflict(blocker)

  const { manifests, returns } = shippingOf(company)
  const isMerged = (agentId: number | null) => duplicates.some((agent) => agent.id === agentId)
  const moved = company.orders.rows.filter((order) => isMerged(order.agent_id))
  for (const order of moved) order.agent_id = primary_id
  // The type has to be tested as well, because a carrier may have the same number as a merged
  // agent.
  for (const record of [...manifests.rows, ...returns.rows])
    if (record.party.type === 'agent' && isMerged(record.party.id)) record.party = party(primary_id)
  for (const agent of duplicates) agent.active = false
  return { primary_id, invoices_moved: moved.length, backup: '' }
}
