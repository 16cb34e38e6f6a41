/*
 * Answers questions about the money that carriers and delivery agents still have to hand over, and
 * about the agents' reports. Amounts are added up from orders, reports are read from manifests,
 * and both are fetched through the call. The two lists of reports share one description; a single
 * report is found by its printed number and shows its orders and breakdown.
 */
import { search, sum } from '../company/lists'
import { owedOn } from '../company/sales'
import { businessDate } from '../company/time'
import type { Call } from '../http/call'
import { notFound } from '../http/refusal'
import { isExecuted, showManifest, visibleManifests } from '../shipping/manifests'
import { inBucket, isHeldBy, visibleOrders } from '../shipping/parcels'
import { isSameParty, manifestNumber, type Party } from '../shipping/records'
import { type Arguments, list, type Tool } from './tool'

/**
 * Of the orders that the party holds, only those in the "due" bucket count, each with what is
 * still owed on it.
 */
function dueFrom(call: Call, party: Party) {
  const held = visibleOrders(call).filter((order) => isHeldBy(order, party))
  return sum(inBucket(call.company, held, 'due'), owedOn)
}

/**
 * The lists and the lookup by number both start here, so a manifest of another kind is not found
 * even by its right number.
 */
const agentReports = (call: Call) => visibleManifests(call).filter((manifest) => manifest.kind === 'agent')

function describe(call: Call, manifests: ReturnType<typeof agentReports>, given: Arguments) {
  // Reversed first, so the limit keeps the manifests at the end of the list; only those are then
  // worked out by showManifest.
  const { count, rows } = list(manifests.toReversed(), given)
  return {
    count,
    rows: rows.map((manifest) => {
      const { number, agent, orders_count, total_amount, executed, created_at } = showManifest(call.company, manifest)
      const status = executed ? 'منجز' : 'بانتظار التنفيذ'
      return {
        id: manifest.id,
        agent_id: manifest.party.id,
        label: number,
        name: agent,
        orders_count,
        total: total_amount,
        status,
        date: businessDate(created_at),
      }
    }),
  }
}

export const shippingTools: readonly Tool[] = [
  {
    name: 'get_shipping_dues',
    description: 'المبالغ المستحقة على شركات النقل.',
    needs: 'can_see_shipping',
    takes: [],
    // Takes no limit: every carrier is listed, also one with nothing due.
    run: (call) => {
      const rows = call.company.carriers.rows.map(({ id, name }) => ({
        id,
        name,
        balance_due: dueFrom(call, { type: 'carrier', id }),
      }))
      return { total: sum(rows, (row) => row.balance_due), rows }
    },
  },
  {
    name: 'search_delivery_agents',
    description: 'يبحث عن المندوبين بالاسم أو الهاتف ويعيد أرقامهم.',
    needs: 'can_see_shipping',
    takes: ['query!', 'limit'],
    run: (call, given) => {
      const active = call.company.agents.rows.filter((agent) => agent.active)
      // The cut comes before dueFrom, which goes through the orders once for each agent.
      const { count, rows } = list(
        search(active, given.query ?? '', ({ name, phone }) => `${name} ${phone}`),
        given,
      )
      return {
        count,
        rows: rows.map(({ id, name, phone }) => ({
          id,
          name,
          phone,
          balance_due: dueFrom(call, { type: 'agent', id }),
        })),
      }
    },
  },
  {
    name: 'get_delivery_agent_reports',
    description: 'كشوف مندوب.',
    needs: 'can_see_shipping',
    takes: ['agent_id!', 'limit'],
    run: (call, given) => {
      // The id is required and at least 1, so the 0 only satisfies the type.
      const party: Party = { type: 'agent', id: given.agent_id ?? 0 }
      // Called for its refusal, not its result: an unknown agent shouldn't look like one without
      // reports.
      call.company.agents.get(party.id, 'المندوب غير موجود.')
      return describe(
        call,
        agentReports(call).filter((manifest) => isSameParty(manifest.party, party)),
        given,
      )
    },
  },
  {
    name: 'get_agent_report',
    description: 'تفاصيل كشف مندوب برقمه، مثل AG-00012.',
    needs: 'can_see_shipping',
    takes: ['report!'],
    run: (call, { report = '' }) => {
      // " ag-00012 " finds AG-00012, but the whole number is compared, so "12" finds nothing.
      const wanted = report.trim().toUpperCase()
      const manifest = agentReports(call).find((manifest) => manifestNumber(manifest) === wanted)
      if (!manifest) throw notFound('كشف المندوب غير موجود.')
      const { number, agent, total_amount, breakdown } = showManifest(call.company, manifest)
      return { id: manifest.id, number, agent, total: total_amount, breakdown, orders: manifest.order_ids }
    },
  },
  {
    name: 'get_pending_agent_reports',
    description: 'كشوف المندوبين التي لم تُنجز بعد.',
    needs: 'can_see_shipping',
    takes: ['limit'],
    run: (call, given) =>
      describe(
        call,
        agentReports(call).filter((manifest) => !isExecuted(call.company, manifest)),
        given,
      ),
  },
]
