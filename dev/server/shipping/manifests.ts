/*
 * Keeps lists of parcels given to a party or settled with one, and builds the views that callers
 * get back. A request finds its manifest through manifestOf, which checks the branch; edits go on
 * through draftOf, which also refuses lists that are not settlements or are approved already.
 * Edits change the stored manifest in place: order_ids holds the rows and their order, classes the
 * classification under the same ids, and the two must stay in step. The answer is then worked out
 * afresh by manifestDetail, which joins live orders with the figures fixed at approval.
 */
import { z } from 'zod'
import type { Company } from '../company/company'
import { groupBy, search, sum } from '../company/lists'
import type { Order } from '../company/records'
import { isLive, owedOn, totalOf } from '../company/sales'
import { businessDate, timestamp } from '../company/time'
import type { Call } from '../http/call'
import { flag, id, optionalDate, text } from '../http/input'
import { conflict, invalid, notFound } from '../http/refusal'
import { orderByCode } from '../sales/orders'
import { isHeldBy, isHeldUnpaid, openSettlementWith, overdueParcel, shippingOrder, visibleOrders } from './parcels'
import {
  isSameParty,
  type Manifest,
  manifestNumber,
  type Party,
  partyName,
  SHIPMENT_CLASSES,
  type ShipmentClass,
  shippingOf,
  termsOf,
} from './records'

export const visibleManifests = (call: Call) =>
  shippingOf(call.company).manifests.rows.filter((manifest) => call.sees(manifest.branch_id))

function manifestOf(call: Call) {
  const manifest = shippingOf(call.company).manifests.find(call.id())
  // A manifest of a branch the user may not see gets the same refusal as one that does not exist,
  // so the answer does not reveal it.
  if (!manifest || !call.sees(manifest.branch_id)) throw notFound('الكشف غير موجود.')
  return manifest
}

export function addManifest(
  company: Company,
  fields: Pick<Manifest, 'kind' | 'party' | 'branch_id' | 'created_by'> & Partial<Manifest>,
): Manifest {
  // One moment serves both created_at and date, so the two cannot fall on different sides of
  // midnight. The caller's fields are spread last and replace these defaults; a key passed as
  // undefined would replace them too.
  const now = timestamp(company.now())
  return shippingOf(company).manifests.add({
    order_ids: [],
    classes: new Map(),
    reference: '',
    date: businessDate(now),
    created_at: now,
    settlement: null,
    ...fields,
  })
}

/** Settled; or, for parcels that were only given to somebody, none of them is on its way any more. */
export function isExecuted(company: Company, { kind, settlement, order_ids }: Manifest) {
  // A settlement counts as executed from its approval and a handover from its creation. An agent's
  // list has to wait for its orders, and an empty one is executed at once because some() finds
  // nothing in it.
  if (kind === 'settlement') return settlement !== null
  return kind === 'handover' || !order_ids.some((orderId) => company.orders.get(orderId).status === 'جاري الشحن')
}

/** What the party still owes of the delivered orders. */
const leftBy = ({ classes, settlement }: Manifest) =>
  sum(settlement?.rows ?? [], ([orderId, { remaining, allocated }]) =>
    classes.get(orderId) === 'واصل' ? remaining - allocated : 0,
  )

/**
 * The settlement's row is spread last, so after approval its paid_amount, remaining, fee and
 * fee_due cover the live figures from shippingOrder. In a draft there is no such row and the
 * spread adds nothing. An order without a class gets '' as its selection.
 */
const rowsOf = (company: Company, { order_ids, classes, settlement }: Manifest) =>
  order_ids.map((orderId) => ({
    ...shippingOrder(company, company.orders.get(orderId)),
    selection: classes.get(orderId) ?? '',
    ...settlement?.rows.get(orderId),
  }))

/** The header, as lists show it. */
export function showManifest(company: Company, manifest: Manifest) {
  const { id, kind, party, order_ids, classes, settlement } = manifest
  const executed = isExecuted(company, manifest)
  // For an approved settlement the state depends on leftBy: a delivered order with 25,000
  // remaining and 20,000 allocated leaves 5,000, which makes it 'partial'; nothing left makes it
  // 'full'.
  return {
    id,
    number: manifestNumber(manifest),
    kind,
    carrier_id: party.type === 'carrier' ? party.id : null,
    carrier: party.type === 'carrier' ? partyName(company, party) : '',
    agent_id: party.type === 'agent' ? party.id : null,
    agent: party.type === 'agent' ? partyName(company, party) : '',
    settlement_state: settlement ? (leftBy(manifest) ? 'partial' : 'full') : executed ? 'executed' : 'draft',
    orders_count: order_ids.length,
    total_amount: sum(order_ids, (orderId) => {
      const order = company.orders.get(orderId)
      if (kind !== 'settlement') return totalOf(order)
      // Approved rows count with the amount fixed at approval, drafts with what is owed now.
      // Because of ??, a fixed amount of 0 stays 0 and does not fall back to the live debt.
      return settlement?.rows.get(orderId)?.remaining ?? owedOn(order)
    }),
    executed,
    created_at: manifest.created_at,
    created_by: manifest.created_by,
    reference: manifest.reference,
    breakdown: Object.fromEntries(
      [...groupBy(order_ids, (orderId) => classes.get(orderId) ?? 'غير مصنف')].map(([name, ids]) => [name, ids.length]),
    ),
  }
}

/**
 * An 'error' keeps a draft from being ready, a 'warning' is merely shown. order_id is null when
 * the issue concerns the whole manifest.
 */
interface Issue {
  severity: 'error' | 'warning'
  code: string
  order_id: number | null
  message: string
}

/** What is wrong with the rows of a settlement in preparation. */
export function issuesOf(company: Company, manifest: Manifest): Issue[] {
  const { party, classes } = manifest
  // An order yields at most one issue, since the first check that applies returns. The checks
  // therefore stand in order of rank, errors before warnings: an order that is in another draft
  // and also assigned to another party is reported just as 'in_other_manifest'.
  return manifest.order_ids.flatMap((order_id) => {
    const order = company.orders.get(order_id)
    const issue = (severity: Issue['severity'], code: string, message: string) => [
      { severity, code, order_id, message: `#${order_id}: ${message}` },
    ]
    // The manifest itself is passed as the exception; without it a draft would find itself and
    // report its own rows as taken.
    const other = openSettlementWith(company, order_id, manifest)
    if (!isLive(order)) return issue('error', 'ended', `الطلب ${order.status} في النظام.`)
    if (order.is_stock_locked) return issue('error', 'stock_locked', 'الطلب مقفل بانتظار توفر المخزون.')
    if (shippingOf(company).openReturns.has(order_id)) return issue('error', 'returned', 'للطلب مرتجع لم يُغلق بعد.')
    if (other) return issue('error', 'in_other_manifest', `الطلب موجود في الكشف ${manifestNumber(other)}.`)
    if (!isHeldBy(order, party)) return issue('warning', 'other_party', 'الطلب غير مسند لهذه الجهة.')
    // Being paid already matters just for rows classed as delivered, because those are the ones
    // whose money is expected.
    if (classes.get(order_id) === 'واصل' && !owedOn(order)) return issue('warning', 'already_paid', 'الطلب مسدد مسبقاً.')
    return []
  })
}

/** What keeps the manifest as a whole from being approved. */
function gaps({ order_ids, classes }: Manifest): Issue[] {
  const unclassified = order_ids.filter((orderId) => !classes.has(orderId)).length
  const issue = { severity: 'error' as const, order_id: null }
  // Emptiness is tested first: with no rows the unclassified count is 0, and an empty draft would
  // otherwise pass as ready.
  if (!order_ids.length) return [{ ...issue, code: 'empty', message: 'الكشف فارغ.' }]
  return unclassified ? [{ ...issue, code: 'unclassified', message: `${unclassified} طلب بدون تصنيف.` }] : []
}

/**
 * Agents are charged nothing for returned parcels. A carrier without recorded terms also comes to
 * 0, through the defaults of termsOf.
 */
export const returnFee = (company: Company, { party }: Manifest) =>
  party.type === 'carrier' ? termsOf(company, party.id).return_fee : 0

export function manifestDetail(company: Company, manifest: Manifest) {
  const { settlement } = manifest
  const rows = rowsOf(company, manifest)
  // Checks run for drafts alone. They look at the orders as they are now, so on an approved
  // settlement they could object to the very payments it brought about.
  const isDraft = manifest.kind === 'settlement' && !settlement
  const issues = isDraft ? issuesOf(company, manifest) : []
  const blocking = isDraft ? [...gaps(manifest), ...issues.filter((issue) => issue.severity === 'error')] : []
  const return_fee_each = returnFee(company, manifest)
  // Sums come from the joined rows, so an approved settlement is totalled with its fixed figures.
  // The fee adds up fee_due, which is 0 for an order whose delivery fee was kept before. An empty
  // selection gathers the unclassified rows.
  const totals = (selection: ShipmentClass | '') => {
    const found = rows.filter((row) => row.selection === selection)
    return { count: found.length, amount: sum(found, (row) => row.remaining), fee: sum(found, (row) => row.fee_due) }
  }
  const delivered = totals('واصل')
  const returned = totals('راجع')
  // Returned parcels cost a flat fee per parcel, whatever their value. Three at 1,000 make 3,000;
  // with 100,000 delivered and 10,000 in delivery fees, expected_net becomes 87,000.
  const returnFees = returned.count * return_fee_each
  return {
    ...showManifest(company, manifest),
    meta: {
      reference: manifest.reference,
      date: manifest.date,
      ...(settlement && {
        received_amount: settlement.received,
        approved_at: settlement.at,
        approved_by: settlement.by,
        ledger: { receipt_number: receiptNumber(manifest), outstanding: leftBy(manifest) },
      }),
    },
    selections: Object.fromEntries(manifest.classes),
    rows,
    issues,
    blocking,
    totals: {
      delivered,
      returned: { ...returned, fee: returnFees },
      postponed: totals('مؤجل'),
      problem: totals('مشكلة'),
      unclassified: totals(''),
    },
    expected_net: delivered.amount - delivered.fee - returnFees,
    ready: isDraft && !blocking.length,
    return_fee_each,
  }
}

/**
 * There is no receipt number before approval, nor when nothing was received. Manifest 42 gives
 * SR-00042; an id longer than five digits is kept whole.
 */
export const receiptNumber = ({ id, settlement }: Manifest) =>
  settlement?.received ? `SR-${String(id).padStart(5, '0')}` : ''

const reply = (call: Call, manifest: Manifest) => ({ manifest: manifestDetail(call.company, manifest) })

export function listManifests(call: Call) {
  const { company, query } = call
  const state = query.text('state')
  const kind = query.text('kind')
  const carrierId = query.number('carrier_id')
  // Empty filters let everything through, and so does a state other than 'open' or 'executed'. The
  // carrier filter compares type and id, so an agent with the same number does not match.
  const found = visibleManifests(call).filter(
    (manifest) =>
      (!kind || manifest.kind === kind) &&
      (!carrierId || isSameParty(manifest.party, { type: 'carrier', id: carrierId })) &&
      (state === 'open' || state === 'executed' ? isExecuted(company, manifest) === (state === 'executed') : true),
  )
  const named = search(
    found,
    query.text('search'),
    (manifest) => `${manifestNumber(manifest)} ${manifest.reference} ${partyName(company, manifest.party)}`,
  )
  // reverse() works in place. The table's own rows keep their order because the filters above have
  // already made a new array.
  return { rows: named.reverse().map((manifest) => showManifest(company, manifest)) }
}

export const readManifest = (call: Call) => reply(call, manifestOf(call))

const settlementRequest = z.object({
  carrier_id: id.optional(),
  agent_id: id.optional(),
  from_portal: flag,
  reference: text,
  date: optionalDate,
})

export function createSettlement(call: Call) {
  const { company } = call
  const { carrier_id, agent_id, from_portal, reference, date } = call.read(settlementRequest)
  // If both ids are sent, the carrier wins, the same precedence that holderOf uses for parcels.
  const party: Party | null = carrier_id
    ? { type: 'carrier', id: carrier_id }
    : agent_id
      ? { type: 'agent', id: agent_id }
      : null
  if (!party) throw invalid('اختر شركة النقل أو المندوب.')
  // The name is not used; the call looks the party up before a manifest is stored for it.
  partyName(company, party)
  // The keys of this map become the rows and the map itself the classes, so a settlement filled
  // from the portal starts with its rows classified.
  const reported = from_portal ? claimsOf(call, party) : new Map<number, ShipmentClass>()
  const manifest = addManifest(company, {
    kind: 'settlement',
    party,
    branch_id: call.branchId,
    created_by: call.user.name,
    order_ids: [...reported.keys()],
    classes: reported,
    reference,
    date: date || businessDate(company.now()),
  })
  return reply(call, manifest)
}

/** What an agent has reported of parcels that no settlement holds yet. */
export function claimsOf(call: Call, party: Party) {
  const { company } = call
  // When two of the agent's lists name the same order, the later list's report replaces the
  // earlier one. Orders in an open settlement are left out, so that one parcel does not land in
  // two drafts.
  const claims = new Map<number, ShipmentClass>()
  for (const manifest of visibleManifests(call))
    if (manifest.kind === 'agent' && isSameParty(manifest.party, party))
      for (const [orderId, reported] of manifest.classes)
        if (isHeldUnpaid(company, company.orders.get(orderId)) && !openSettlementWith(company, orderId))
          claims.set(orderId, reported)
  return claims
}

/** A settlement that may still be changed. */
export function draftOf(call: Call) {
  const manifest = manifestOf(call)
  if (manifest.kind !== 'settlement') throw conflict('هذا الكشف للقراءة فقط.')
  if (manifest.settlement) throw conflict(`الكشف ${manifestNumber(manifest)} معتمد ولا يمكن تعديله.`)
  return manifest
}

const codesBody = z.object({ codes: z.array(text).min(1).max(2_000) })

/** The orders behind typed or scanned codes, and the codes that lead nowhere. */
export function resolveCodes(call: Call) {
  const found: { code: string; order: Order }[] = []
  const missing: string[] = []
  for (const code of call.read(codesBody).codes) {
    // Two codes may lead to the same order, so found can hold it twice; the caller has to deal
    // with repeats.
    const order = orderByCode(call, code)
    if (order) found.push({ code, order })
    else missing.push(code)
  }
  return { found, missing }
}

export function addRows(call: Call) {
  const manifest = draftOf(call)
  const { found, missing } = resolveCodes(call)
  const added: number[] = []
  const duplicates: string[] = []
  for (const { code, order } of found)
    if (manifest.order_ids.includes(order.id)) duplicates.push(code)
    else {
      // Pushing at once lets the includes check catch repeats within one request: the same new
      // code sent twice gives one entry in added and one in duplicates. The new row has no class
      // yet and blocks readiness until it gets one.
      manifest.order_ids.push(order.id)
      added.push(order.id)
    }
  return { ...reply(call, manifest), added, duplicates, missing }
}

export function removeRow(call: Call) {
  const manifest = draftOf(call)
  const orderId = call.id('order')
  manifest.order_ids = manifest.order_ids.filter((id) => id !== orderId)
  // The class has to go with the row. Left behind, it would still appear in selections and would
  // come back if the order were added again.
  manifest.classes.delete(orderId)
  return reply(call, manifest)
}

export function saveSelections(call: Call) {
  const manifest = draftOf(call)
  const { selections } = call.read(
    z.object({ selections: z.record(z.string(), z.enum([...SHIPMENT_CLASSES, ''], 'التصنيف غير معروف.')) }),
  )
  // The classes are replaced as a whole, not merged: a row that is not sent, or sent as '',
  // becomes unclassified. Walking order_ids drops selections for orders that are not on the list.
  manifest.classes = new Map(
    manifest.order_ids.flatMap((orderId) => {
      const chosen = selections[orderId]
      return chosen ? [[orderId, chosen]] : []
    }),
  )
  return reply(call, manifest)
}

const MISSING_LIMIT = 100

/** What the party still holds and the settlement does not list, oldest first. */
export function missingOrders(call: Call) {
  const { company } = call
  // Reading is enough here, so approved manifests are accepted too, unlike in the editing calls.
  const manifest = manifestOf(call)
  const found = visibleOrders(call).filter(
    (order) =>
      isHeldBy(order, manifest.party) && isHeldUnpaid(company, order) && !manifest.order_ids.includes(order.id),
  )
  // The limit cuts the rows alone. With 250 orders found, 100 are shown while total says 250 and
  // amount covers them all.
  const rows = found.slice(0, MISSING_LIMIT).map((order) => overdueParcel(company, order, manifest))
  return { rows, total: found.length, amount: sum(found, owedOn) }
}
