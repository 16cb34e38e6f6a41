/*
 * Talks to the server's shipping centre: each call in `shipping` joins a path, its parameters and
 * the schema that the reply must match. Reads go through `get`, the code lookup through `ask`, and
 * commands through `post`, except edits to a draft manifest's rows and selections, which go
 * through `changeList` so that they are not marked as saving. Larger schemas extend smaller ones,
 * so a field added to an order or a manifest reaches the replies built on it. The exported record
 * types are inferred from the schemas, which keeps the compile-time shape and the run-time check
 * together.
 */
import { z } from 'zod'
import { apiRequest, type RequestBody } from '../request'
import { ask, get, post } from './calls'
import { freeRecord, namedRecord, okEnvelope, okRows, rowsPage } from './schemas'

/** How a row of a manifest is classified; a row without a word is unclassified. */
export const SHIPMENT_CLASS_KEYS = ['واصل', 'راجع', 'مؤجل', 'مشكلة'] as const
/**
 * `as const` keeps the four words as literals; without it this union would widen to string. The
 * selections of a manifest are typed as plain strings, so the compiler does not hold them to these
 * words.
 */
export type ShipmentClass = (typeof SHIPMENT_CLASS_KEYS)[number]

/**
 * The single list behind the type, the labels and the enum in `carrierSettings`. A cycle added
 * here stops SETTLEMENT_CYCLE_LABELS from compiling until it has a label.
 */
const SETTLEMENT_CYCLES = ['daily', 'weekly', 'manifest'] as const
export type SettlementCycle = (typeof SETTLEMENT_CYCLES)[number]
export const SETTLEMENT_CYCLE_LABELS: Record<SettlementCycle, string> = {
  daily: 'يومي',
  weekly: 'أسبوعي',
  manifest: 'حسب الكشف',
}

/**
 * Only a missing key becomes 0. Null still fails the reply, because default() replaces undefined
 * alone; `optionalNumber` in the shared schemas accepts both.
 */
const missingNumber = z.number().default(0)

/**
 * The count must be whole, while the amount may have a fraction.
 */
const countAmount = z.object({ count: z.int(), amount: z.number() })

/** The orders of one carrier or delivery agent. */
const partyStats = z.object({
  total: countAmount,
  transit: countAmount,
  delivered_unsettled: countAmount,
  due: countAmount,
  returned: countAmount,
})
export type PartyStats = z.infer<typeof partyStats>

/**
 * Manifest rows, overdue parcels and looked-up orders all extend this, so a new required field is
 * demanded of those replies too, and a single row without it fails the whole reply. Only `fee_due`
 * may be absent. The two party ids may be null but their keys must be there; the party names must
 * be text even when the id is null.
 */
const shippingOrder = z.object({
  id: z.int(),
  customer_name: z.string(),
  customer_phone: z.string(),
  customer_city: z.string(),
  customer_address: z.string(),
  total: z.number(),
  paid_amount: z.number(),
  remaining: z.number(),
  status: z.string(),
  shipping_status: z.string(),
  payment_status: z.string(),
  shipping_company_id: z.int().nullable(),
  shipping_company: z.string(),
  delivery_agent_id: z.int().nullable(),
  delivery_agent: z.string(),
  /** The carrier's own numbers. */
  waybills: z.array(z.string()),
  fee: z.number(),
  /** What a settlement deducts for the delivered order; 0 once the fee was deducted. */
  fee_due: missingNumber,
  created_at: z.string(),
})
export type ShippingOrder = z.infer<typeof shippingOrder>

/**
 * The row of both the overdue report and the report of orders missing from a manifest, so both
 * replies must give `days_out` and `in_manifest`.
 */
const overdueParcel = shippingOrder.extend({
  days_out: z.int(),
  /** The number of the manifest that holds it, or empty. */
  in_manifest: z.string(),
})
export type OverdueParcel = z.infer<typeof overdueParcel>

/**
 * A missing `agent_id` reads as null and a missing `settlement_state` as 'draft', but a null state
 * fails. The default does not look at `executed`: a reply with `executed: true` and no state gives
 * 'draft' beside true. An unknown `kind` or state in one manifest fails the whole list, because
 * the rows are parsed as one array.
 */
const manifest = z.object({
  id: z.int(),
  number: z.string(),
  kind: z.enum(['settlement', 'agent', 'handover']),
  carrier_id: z.int().nullable(),
  carrier: z.string(),
  agent_id: z.int().nullable().default(null),
  agent: z.string(),
  settlement_state: z.enum(['draft', 'full', 'partial', 'executed']).default('draft'),
  orders_count: z.int(),
  total_amount: z.number(),
  /** Approved and posted. */
  executed: z.boolean(),
  created_at: z.string(),
  created_by: z.string(),
  /** The carrier's own reference. */
  reference: z.string(),
  breakdown: freeRecord,
})
export type Manifest = z.infer<typeof manifest>

/**
 * `code` is open text, so a code that is new to this client still parses; a new severity does not.
 */
const manifestIssue = z.object({
  severity: z.enum(['error', 'warning']),
  code: z.string(),
  order_id: z.int().nullable(),
  message: z.string(),
})
export type ManifestIssue = z.infer<typeof manifestIssue>

/**
 * The fee differs by class: required for delivered, 0 when missing for returned, and not listed
 * for the other three, where z.object would drop one that was sent.
 */
const manifestTotals = z.object({
  delivered: countAmount.extend({ fee: z.number() }),
  returned: countAmount.extend({ fee: missingNumber }),
  postponed: countAmount,
  problem: countAmount,
  unclassified: countAmount,
})

/**
 * When `allocated` is absent it stays undefined instead of turning into 0, so a row without the
 * figure can be told from one to which 0 was paid.
 */
const manifestRow = shippingOrder.extend({
  selection: z.string(),
  /** What a settlement paid towards the order. */
  allocated: z.number().optional(),
})
export type ManifestRow = z.infer<typeof manifestRow>

/**
 * Order ids are numbers elsewhere but text as keys of `selections`: the class of order 17 is found
 * under '17'. `meta` and the inherited `breakdown` hold unknown values, which must be narrowed
 * before use. `ready`, `blocking` and the totals are taken as the server sends them; nothing here
 * derives one from another.
 */
const manifestDetail = manifest.extend({
  meta: freeRecord,
  /** Order id → class word. */
  selections: z.record(z.string(), z.string()),
  rows: z.array(manifestRow),
  issues: z.array(manifestIssue),
  /** What stops the approval. */
  blocking: z.array(manifestIssue),
  totals: manifestTotals,
  expected_net: z.number(),
  /** May be approved. */
  ready: z.boolean(),
  /** What the party takes for each returned parcel. */
  return_fee_each: missingNumber,
})
export type ManifestDetail = z.infer<typeof manifestDetail>
/**
 * Reading, creating, removing a row and saving selections all answer with this, and approval adds
 * a `result`. Each therefore returns the full manifest, so a caller can replace its copy instead
 * of patching it.
 */
const manifestReply = okEnvelope({ manifest: manifestDetail })

/**
 * Every list entry starts from `namedRecord`, so it has an id and a name. An agent's `carrier_id`
 * may be null, but its key may not be left out.
 */
const shippingMeta = okEnvelope({
  carriers: z.array(namedRecord.extend({ phone: z.string(), price: z.number() })),
  agents: z.array(namedRecord.extend({ phone: z.string(), carrier_id: z.int().nullable() })),
  treasury_accounts: z.array(namedRecord.extend({ is_default: z.boolean() })),
  can_approve: z.boolean(),
  can_manage: z.boolean(),
})
export type ShippingMeta = z.infer<typeof shippingMeta>

/**
 * For the cards that show a number without money.
 */
const count = z.object({ count: z.int() })
const shippingOverviewCards = okEnvelope({
  cards: z.object({
    in_transit: count,
    delivered_unsettled: countAmount,
    carriers_due: countAmount,
    agents_due: countAmount,
    returns: count,
    open_manifests: count.extend({ flagged: z.int() }),
  }),
})

/**
 * The carrier's own data without figures. The list spreads it into the row while the profile nests
 * it, so the same phone is `row.phone` in one reply and `profile.carrier.phone` in the other.
 * Agents follow the same pattern.
 */
const carrier = namedRecord.extend({
  phone: z.string(),
  /** The fixed delivery fee. */
  price: z.number(),
  notes: z.string(),
})
/**
 * `due` is a single number, whereas `stats.due` is a count with an amount. They are read
 * separately and nothing here checks that they agree.
 */
const carrierRow = carrier.extend({
  opening_balance: z.number(),
  stats: partyStats,
  due: z.number(),
  open_manifests: z.int(),
})
export type CarrierRow = z.infer<typeof carrierRow>

const agent = namedRecord.extend({
  phone: z.string(),
  active: z.boolean(),
  carrier: z.string(),
  has_portal: z.boolean(),
})
const agentRow = agent.extend({ stats: partyStats })
export type AgentRow = z.infer<typeof agentRow>

/**
 * A reply without `balance` reads as 0, so it cannot be told from a balance that really is zero.
 */
const carrierProfile = okEnvelope({
  carrier,
  stats: partyStats,
  received_total: z.number(),
  balance: missingNumber,
  manifests: z.array(manifest),
  statement: z.array(
    z.object({
      id: z.int(),
      date: z.string(),
      invoice_id: z.int().nullable(),
      action: z.string(),
      amount: z.number(),
      note: z.string(),
    }),
  ),
})
export type CarrierProfile = z.infer<typeof carrierProfile>

/** The company's money in an agent's hands. */
const agentCustody = z.object({
  claimed_count: z.int(),
  claimed_amount: z.number(),
  settled_outstanding: z.number(),
  received_total: z.number(),
  in_custody: z.number(),
})
export type AgentCustody = z.infer<typeof agentCustody>

/**
 * An absent `custody` stays undefined, which differs from a custody whose figures are all 0;
 * readers must handle both.
 */
const agentProfile = okEnvelope({
  agent,
  stats: partyStats,
  custody: agentCustody.optional(),
  manifests: z.array(manifest),
})
export type AgentProfile = z.infer<typeof agentProfile>

/**
 * `rowsPage` has no envelope of its own. Without the literal added here, a reply that says `ok:
 * false` but holds the page fields would pass.
 */
const shippingOrderPage = rowsPage(shippingOrder).extend({ ok: z.literal(true) })

/**
 * Serves carriers and agents alike. The running balance of each line and the three totals are read
 * as sent, not recomputed from debit and credit.
 */
const shippingPartyStatementData = okEnvelope({
  lines: z.array(
    z.object({
      date: z.string(),
      manifest_id: z.int(),
      manifest_number: z.string(),
      label: z.string(),
      debit: z.number(),
      credit: z.number(),
      balance: z.number(),
    }),
  ),
  debit: z.number(),
  credit: z.number(),
  balance: z.number(),
})

/**
 * `party_type` is singular here and in the receipt filter, unlike the plural `ShippingParty` used
 * in paths. `payment_method` takes any text, while the carrier settings accept only 'cash' or
 * 'bank'.
 */
const shippingReceipt = z.object({
  id: z.int(),
  number: z.string(),
  party_type: z.enum(['carrier', 'agent']),
  party_id: z.int(),
  party_name: z.string(),
  amount: z.number(),
  payment_method: z.string(),
  treasury_account: z.string(),
  date: z.string(),
  reference: z.string(),
  notes: z.string(),
  status: z.string(),
  balance_before: z.number(),
  balance_after: z.number(),
  created_by: z.string(),
  allocations: z.array(z.object({ order_id: z.int(), label: z.string(), amount: z.number() })),
})
export type ShippingReceipt = z.infer<typeof shippingReceipt>

const carrierSettings = z.object({
  carrier_id: z.int(),
  price: z.number(),
  return_fee: z.number(),
  settlement_cycle: z.enum(SETTLEMENT_CYCLES),
  payment_method: z.enum(['cash', 'bank']),
  treasury_account_id: z.int().nullable(),
  notes: z.string(),
  updated_by: z.string(),
  updated_at: z.string(),
})
export type CarrierSettings = z.infer<typeof carrierSettings>
const carrierSettingsReply = okEnvelope({ settings: carrierSettings })

/**
 * Entries of a return's `items` must be complete. The `inspection` entries extend this shape and
 * then make every field optional, so even `item_id` can be undefined there.
 */
const returnItem = z.object({
  item_id: z.int(),
  product_id: z.int(),
  name: z.string(),
  variant: z.string(),
  quantity: z.int(),
})

/**
 * Besides checking replies, these words are what `returns` sends as its filter and the keys of the
 * counts it gets back. The overdue report reads a return's state as free text instead.
 */
const RETURN_STATES = ['awaiting', 'received', 'closed'] as const
export type ReturnState = (typeof RETURN_STATES)[number]

/** A parcel on its way back: awaited, received and to be inspected, or closed. */
const shippingReturn = z.object({
  id: z.int(),
  order_id: z.int(),
  state: z.enum(RETURN_STATES),
  manifest_id: z.int().nullable(),
  manifest_number: z.string(),
  party_type: z.string(),
  party_id: z.int().nullable(),
  party_name: z.string(),
  order_amount: z.number(),
  customer_name: z.string(),
  customer_city: z.string(),
  order_status: z.string(),
  waybills: z.array(z.string()),
  reported_at: z.string(),
  received_at: z.string(),
  received_by: z.string(),
  closed_at: z.string(),
  closed_by: z.string(),
  /** The branch that takes the goods back. */
  branch_id: z.int().nullable(),
  packaging_ok: z.boolean().nullable(),
  inspection: z.array(returnItem.extend({ sellable: z.number(), damaged: z.number() }).partial()),
  /** The numbers of the write-offs made on closing. */
  writeoffs: z.array(z.string()),
  note: z.string(),
  items: z.array(returnItem).optional(),
  branches: z.array(namedRecord).optional(),
})
export type ShippingReturn = z.infer<typeof shippingReturn>
/**
 * Shared by reading, receiving and closing a return. `items` and `branches` are optional in it, so
 * a caller cannot count on them after any of the three.
 */
const returnReply = okEnvelope({ item: shippingReturn })

/**
 * Parcels carry their age as `days_out`, returns and manifests as `days`; the `days` at the top
 * belongs to the report as a whole.
 */
const overdueReport = okEnvelope({
  days: z.int(),
  parcels: z.array(overdueParcel),
  returns: z.array(
    z.object({
      id: z.int(),
      order_id: z.int(),
      state: z.string(),
      party_name: z.string(),
      manifest_number: z.string(),
      order_amount: z.number(),
      days: z.int(),
    }),
  ),
  manifests: z.array(manifest.extend({ days: z.int() })),
  counts: z.object({ parcels: z.int(), returns: z.int(), manifests: z.int() }),
  amount: z.number(),
})
export type OverdueReport = z.infer<typeof overdueReport>

/**
 * `can_merge` speaks for the group and `blocker` for one duplicate. Both are only read:
 * `mergeAgents` posts the ids it is given without looking at either.
 */
const duplicateAgentGroup = z.object({
  branch_id: z.int().nullable(),
  name: z.string(),
  phone: z.string(),
  primary_id: z.int(),
  can_merge: z.boolean(),
  duplicates: z.array(
    z.object({
      id: z.int(),
      /** Orders on this record. */
      invoices: z.int(),
      has_login: z.boolean(),
      /** What stands against the merge; empty when nothing does. */
      blocker: z.string(),
    }),
  ),
})
export type DuplicateAgentGroup = z.infer<typeof duplicateAgentGroup>

const agentMergeResult = okEnvelope({ primary_id: z.int(), invoices_moved: z.int(), backup: z.string() })

/**
 * Codes that match no order are listed in `missing`, so a batch with some unknown codes still
 * parses as a successful reply.
 */
const codeLookupResult = okEnvelope({
  /** Each with the code that found it. */
  found: z.array(shippingOrder.extend({ code: z.string() })),
  missing: z.array(z.string()),
})

/**
 * `added` holds order ids but `duplicates` and `missing` hold codes, so the lists cannot be
 * compared with each other directly. The full manifest comes along, as in `manifestReply`.
 */
const addRowsResult = okEnvelope({
  manifest: manifestDetail,
  /** Order ids. */
  added: z.array(z.int()),
  /** Codes. */
  duplicates: z.array(z.string()),
  missing: z.array(z.string()),
})

const missingOrdersReport = okEnvelope({ rows: z.array(overdueParcel), total: z.int(), amount: z.number() })

/**
 * The keys of `counts` are open text, so a lookup by key may find nothing.
 */
const agentPortalSummary = okEnvelope({
  count: z.int(),
  counts: z.record(z.string(), z.number()),
  amount: z.number(),
  can_approve: z.boolean(),
})

/**
 * `handover` reads this as it is; `agentReport` also requires `already_exists`.
 */
const handoverReport = okEnvelope({ report_id: z.int(), report_number: z.string(), message: z.string() })

/**
 * The word goes straight into the path, as in `/carriers/7/orders`, so it must stay plural.
 */
export type ShippingParty = 'carriers' | 'agents'
/**
 * Apart from 'all', which takes the place of `total`, these are the keys of `partyStats`.
 */
export type PartyOrderBucket = 'all' | 'transit' | 'delivered_unsettled' | 'due' | 'returned'

export type ManifestFilter = {
  state: 'all' | 'open' | 'executed'
  /** Empty for all kinds. */
  kind: '' | Manifest['kind']
  search: string
  carrierId?: number | null
}
export type ReceiptFilter = { party_type?: ShippingReceipt['party_type']; party_id?: number; search?: string }

/** `from_portal` takes over the rows that the agent reported in his portal. */
export type SettlementRequest = ({ carrier_id: number } | { agent_id: number; from_portal: boolean }) & {
  reference: string
  /** YYYY-MM-DD */
  date: string
}
export type ManifestApproval = {
  received_amount: number
  treasury_account_id?: number | null
  payment_method: 'cash' | 'bank'
  /** Order id → amount, for every delivered row; only when the user spread the money by hand. */
  allocations?: Record<string, number>
}
/** Order id → class word, as it is stored; empty for a cleared one. */
export type ManifestSelections = Record<string, string>
/**
 * The carrier's id travels in the path, and who changed the settings and when appear only in
 * replies. Since the type is derived, a field added to `carrierSettings` must also be given when
 * saving. Omit works on types alone and strips nothing from the object at run time.
 */
export type CarrierSettingsFields = Omit<CarrierSettings, 'carrier_id' | 'updated_by' | 'updated_at'>
/**
 * Stricter than the return as read: there `branch_id` and `packaging_ok` may be null, but closing
 * needs a definite value for both.
 */
export type ReturnCloseRequest = {
  branch_id: number
  packaging_ok: boolean
  note: string
  /** Only items with damaged pieces. */
  lines: { item_id: number; damaged: number }[]
}

const BASE = '/api/v1/desktop/shipping-center'
const PARTY_PAGE_SIZE = 25

/** Changes a draft's list of orders. The money that the user is counting beside it stays unsaved. */
const changeList = <Data>(path: string, reply: z.ZodType<Data>, body?: RequestBody, timeoutMs?: number) =>
  apiRequest({ method: 'POST', path: `${BASE}/manifests/${path}`, body, timeoutMs, saves: false }, reply)

/**
 * The reply schemas here keep their envelope, so records are found under `rows`, `manifest`,
 * `item` or `settings`. `stockOperations` differs in that its reads hand over the data itself.
 */
export const shipping = {
  meta: () => get(`${BASE}/meta`, shippingMeta),

  overview: () => get(`${BASE}/overview`, shippingOverviewCards),

  carriers: () => get(`${BASE}/carriers`, okRows(carrierRow)),

  carrier: (id: number) => get(`${BASE}/carriers/${id}`, carrierProfile),

  agents: () => get(`${BASE}/agents`, okRows(agentRow)),

  duplicateAgents: () => get(`${BASE}/agents/duplicates`, okRows(duplicateAgentGroup)),

  mergeAgents: (primaryId: number, duplicateIds: number[]) =>
    post(`${BASE}/agents/merge`, agentMergeResult, { primary_id: primaryId, duplicate_ids: duplicateIds }),

  agent: (id: number) => get(`${BASE}/agents/${id}`, agentProfile),

  agentPortal: (id: number) => get(`${BASE}/agents/${id}/portal`, agentPortalSummary),

  // For example, orders('agents', 7, 'due', ' 12 ', 2) asks `/agents/7/orders` for bucket 'due',
  // search '12', page 2 and page size 25.
  orders: (party: ShippingParty, id: number, bucket: PartyOrderBucket, search: string, page: number) =>
    get(`${BASE}/${party}/${id}/orders`, shippingOrderPage, {
      bucket,
      search: search.trim(),
      page,
      page_size: PARTY_PAGE_SIZE,
    }),

  statement: (party: ShippingParty, id: number) => get(`${BASE}/${party}/${id}/statement`, shippingPartyStatementData),

  /** Codes are order numbers or waybills, as typed or scanned. */
  lookup: (codes: string[]) => ask(`${BASE}/lookup`, codeLookupResult, { codes }),

  // A null or absent `carrierId` is sent as empty text.
  manifests: ({ state, kind, search, carrierId }: ManifestFilter) =>
    get(`${BASE}/manifests`, okRows(manifest), { state, kind, search: search.trim(), carrier_id: carrierId ?? '' }),

  manifest: (id: number) => get(`${BASE}/manifests/${id}`, manifestReply),

  // The spread carries over whichever party the request names, either `carrier_id` or `agent_id`
  // with `from_portal`. The trimmed reference must follow it, or the untrimmed one would win.
  createSettlement: (request: SettlementRequest) =>
    post(`${BASE}/manifests`, manifestReply, { ...request, reference: request.reference.trim() }),

  // All codes travel in one request, which may take up to 60 seconds.
  addRows: (id: number, codes: string[]) => changeList(`${id}/rows`, addRowsResult, { codes }, 60_000),

  // No body is sent, as the path names both records: manifest 4 and order 17 give
  // `/manifests/4/rows/17/remove`.
  removeRow: (id: number, orderId: number) => changeList(`${id}/rows/${orderId}/remove`, manifestReply),

  // The map is posted exactly as given, so a cleared order must be in it with an empty word.
  saveSelections: (id: number, selections: ManifestSelections) =>
    changeList(`${id}/selections`, manifestReply, { selections }),

  // Uses `post` instead of `changeList`, so the request does not carry `saves: false`. The account
  // override has to come after the spread to replace a null or absent id with empty text. The
  // values in `result` are unknown and need narrowing.
  approve: (id: number, approval: ManifestApproval) =>
    post(
      `${BASE}/manifests/${id}/approve`,
      manifestReply.extend({ result: freeRecord }),
      { ...approval, treasury_account_id: approval.treasury_account_id ?? '' },
      { timeoutMs: 60_000 },
    ),

  missing: (id: number) => get(`${BASE}/manifests/${id}/missing`, missingOrdersReport),

  // Called without an argument, it sends all three filters empty.
  receipts: ({ party_type, party_id, search }: ReceiptFilter = {}) =>
    get(`${BASE}/receipts`, okRows(shippingReceipt), {
      party_type: party_type ?? '',
      party_id: party_id ?? '',
      search: search ?? '',
    }),

  settings: (carrierId: number) => get(`${BASE}/carriers/${carrierId}/settings`, carrierSettingsReply),

  saveSettings: (carrierId: number, settings: CarrierSettingsFields) =>
    post(`${BASE}/carriers/${carrierId}/settings`, carrierSettingsReply, settings),

  // The reply must give counts for all three states, whichever one is being listed.
  returns: (state: ReturnState, search: string) =>
    get(
      `${BASE}/returns`,
      okRows(shippingReturn).extend({
        counts: z.object({ awaiting: z.int(), received: z.int(), closed: z.int() }),
      }),
      { state, search: search.trim() },
    ),

  returnDetails: (id: number) => get(`${BASE}/returns/${id}`, returnReply.extend({ can_writeoff: z.boolean() })),

  /** A listed return, or the one whose parcel was scanned. */
  receiveReturn: (parcel: { return_id: number } | { code: string }) =>
    post(`${BASE}/returns/receive`, returnReply, 'code' in parcel ? { code: parcel.code.trim() } : parcel),

  closeReturn: (id: number, request: ReturnCloseRequest) =>
    post(`${BASE}/returns/${id}/close`, returnReply, request, { timeoutMs: 60_000 }),

  overdue: (days: number) => get(`${BASE}/overdue`, overdueReport, { days }),

  agentReport: (agentId: number, orderIds: number[]) =>
    post(`${BASE}/agent-report`, handoverReport.extend({ already_exists: z.boolean() }), {
      agent_id: agentId,
      order_ids: orderIds,
    }),

  handover: (carrierId: number, orderIds: number[]) =>
    post(`${BASE}/handover`, handoverReport, { carrier_id: carrierId, order_ids: orderIds }),
}
