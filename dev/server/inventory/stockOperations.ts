/*
 * Serves the stock pages and commands for branches and warehouses: levels, transfers, write-offs,
 * reorder rules and new warehouses. Commands pass through a wrapper that checks rights and runs
 * them once per operation id, then compare the caller's revision where an existing record or stock
 * level is at stake, and only then change anything. Transfers, write-offs and rules live in the
 * shared state of documentsOf, while pieces move through changeStock. A draft transfer only holds
 * pieces back; sending takes them from the source, and they stay in the lines' residual until they
 * are received, returned or lost. Write-offs also change the value of stock in the books, which a
 * plain transfer does not.
 */
import { z } from 'zod'
import type { Permission } from '../../../shared/session'
import { type Company, partOf } from '../company/company'
import { itemsPage, search, sum } from '../company/lists'
import { optionOf, revalueStock } from '../company/products'
import type { Product, ProductOption } from '../company/records'
import { Table } from '../company/tables'
import { businessDate, timestamp } from '../company/time'
import type { Call } from '../http/call'
import { date, id, key, requiredText, text } from '../http/input'
import { conflict, forbidden, invalid } from '../http/refusal'
import { expectCurrent, revisionOf } from '../http/revisions'
import type { Access, Group, Handler } from '../http/router'
import { type PrintedDocument, printPage } from '../output/printPage'
import { costOf, findProducts, MOVEMENT_LABELS } from '../products/products'
import {
  changeStock,
  expectLedger,
  type LedgerKind,
  type Location,
  locationOf,
  locationsOf,
  mayUseWarehouses,
  quantityIn,
  type WarehouseMovement,
  warehousesOf,
} from './stockLedgers'

const BASE = '/api/v1/desktop/stock-operations'
const LEDGER = '{ledger:branch|warehouse}'
/**
 * These words must stay the same as the keys of stepsOf, since changePhase casts the matched word
 * to Phase without checking it.
 */
const PHASES = 'approve|send|receive_partial|receive|resolve|reject|cancel'
const reader: Access = 'can_manage_inventory'

/**
 * Each route pairs the right it needs with its handler. Commands that write stock or rules go
 * through `command`, which asks for further rights on top of the one named here.
 */
export const stockOperations: Group = {
  data: {
    [`GET ${BASE}/meta`]: [reader, meta],
    [`GET ${BASE}/item`]: [reader, (call: Call) => stockRow(call, ...itemAsked(call))],
    [`GET ${BASE}/valuation`]: [reader, valuation],
    [`GET ${BASE}/stocks`]: [reader, stocks],
    [`GET ${BASE}/transfers`]: [reader, transfers],
    [`GET ${BASE}/${LEDGER}/transfers/{id}`]: [reader, (call: Call) => transferDetail(call, transferOf(call))],
    [`GET ${BASE}/warehouse/movements`]: [reader, movements],
    [`GET ${BASE}/writeoffs`]: [reader, writeoffs],
    [`GET ${BASE}/writeoffs/{id}`]: [reader, (call: Call) => writeoffRecord(call, writeoffOf(call))],
  },
  success: {
    [`POST ${BASE}/${LEDGER}/transfers`]: ['edit_current_stock', command(createTransfer)],
    [`POST ${BASE}/${LEDGER}/transfers/{id}/{phase:${PHASES}}`]: ['edit_current_stock', command(changePhase)],
    [`POST ${BASE}/${LEDGER}/writeoffs`]: [
      'edit_current_stock',
      command(createWriteoff, 'finance.approve', 'finance.view'),
    ],
    [`POST ${BASE}/writeoffs/{id}/reverse`]: [
      'edit_current_stock',
      command(reverseWriteoff, 'finance.approve', 'finance.view'),
    ],
    [`POST ${BASE}/${LEDGER}/rules`]: ['edit_product', command(saveRule)],
    [`POST ${BASE}/warehouse/locations`]: ['edit_current_stock', command(createWarehouse)],
  },
  raw: { [`GET ${BASE}/${LEDGER}/{document:transfers|writeoffs}/{id}/print`]: [reader, print] },
}

interface Receipt {
  id: number
  type: string
  ledger_kind: LedgerKind
  status: string
}

/** Runs a stock command once under its `operation_id` and says so in the reply. */
function command(run: (call: Call) => Receipt, ...permissions: Permission[]): Handler {
  // The reason is required here, so the handlers can read it again as plain `text`. Path and body
  // are handed over along with the operation id, which ties the id to one particular request. The
  // handler runs inside the callback, so its checks and changes belong to that single run.
  return (call) => {
    call.need('can_manage_inventory', ...permissions)
    const { operation_id } = call.read(z.object({ operation_id: key, reason: requiredText('اكتب سبب العملية.') }))
    const data = call.once(operation_id, [call.request.path, call.request.body], () => run(call))
    return { data, operation_id }
  }
}

/**
 * Residual is 0 in a draft, becomes the full quantity on sending, and falls as pieces are settled.
 * With 10 sent and 7 received it is 3; once the transfer is closed it is 0 again.
 */
interface TransferLine {
  id: number
  product_id: number
  option: string
  quantity: number
  received: number
  /** Sent, and neither received nor settled. */
  residual: number
}
/**
 * The usual way is draft, approved, sent, received, with partially_received in between when pieces
 * are still open. A sent transfer can also end as rejected, and one that is draft, approved or
 * sent as cancelled.
 */
interface Transfer {
  id: number
  ledger: LedgerKind
  from: string
  to: string
  status: 'draft' | 'approved' | 'sent' | 'partially_received' | 'received' | 'rejected' | 'cancelled'
  lines: TransferLine[]
  note: string
  created_at: string
}
/**
 * Before and after are the counts at the location around this document. Cost is null for a
 * warehouse, whose pieces have no value of their own. A reversal is a second document that points
 * to the first through reversal_of_id.
 */
interface Writeoff {
  id: number
  ledger: LedgerKind
  location: string
  product_id: number
  option: string
  quantity: number
  cost: number | null
  reason: string
  business_date: string
  before: number
  after: number
  reversal_of_id: number | null
  status: 'posted' | 'reversed' | 'reversal'
}
/**
 * Version counts the saves of a rule, and 0 stands for a place where none was saved yet.
 */
interface Rule {
  minimum: number
  target: number
  version: number
}
/**
 * Both ledgers share these tables, so ids run on across branch and warehouse documents and the
 * `ledger` field tells them apart.
 */
export const documentsOf = partOf(() => ({
  transfers: new Table<Transfer>(),
  writeoffs: new Table<Writeoff>(),
  /** By location and option. */
  rules: new Map<string, Rule>(),
}))

const showsCost = (call: Call) => call.can('view_financial')
/**
 * Without a `kind` in the query the branch ledger is meant.
 */
const ledgerAsked = (call: Call) => expectLedger(call, call.query.text('kind') || 'branch')

/**
 * Tells the client which actions to offer. These flags only mirror the rules: the routes,
 * `command` and stepsOf check the rights again when an action is sent.
 */
function meta(call: Call) {
  const { company } = call
  const kind = ledgerAsked(call)
  const mayChange = call.can('edit_current_stock')
  const isAdmin = call.user.role === 'admin'
  return {
    kind,
    kinds: mayUseWarehouses(call) ? ['branch', 'warehouse'] : ['branch'],
    locations: locationsOf(company, kind),
    branches: locationsOf(company, 'branch'),
    today: businessDate(company.now()),
    can_create_transfer: mayChange,
    can_send: mayChange && isAdmin,
    can_receive: mayChange,
    // Warehouse stock has no cost basis that a loss could be booked with.
    can_writeoff: kind === 'branch' && mayWriteOff(call),
    can_edit_rules: call.can('edit_product'),
    can_manage_locations: kind === 'warehouse' && mayChange,
    show_cost: showsCost(call),
    storage_available: kind === 'branch',
  }
}

/** Pieces of an option that transfers hold back at a location, and that are on their way to it. */
function pledgedIn(company: Company) {
  // Both maps are built in one pass over the transfers and then only read, so the returned
  // function is a snapshot. A list should build it once and share it between its rows; after a
  // transfer changes, it has to be built anew.
  const reserved = new Map<string, number>()
  const inTransit = new Map<string, number>()
  const add = (map: Map<string, number>, location: string, line: TransferLine, quantity: number) => {
    // The key uses the option's name, as transfer lines store it, whereas rules and warehouse
    // stock are keyed by option id.
    const place = `${location} ${line.product_id} ${line.option}`
    map.set(place, (map.get(place) ?? 0) + quantity)
  }
  for (const { status, from, to, lines } of documentsOf(company).transfers.rows)
    for (const line of lines) {
      // A transfer holds pieces back at the source only until it is sent, because from then on
      // they are gone from the stock itself. On the way counts the residual, so of 10 sent and 7
      // received only 3 are still expected.
      if (status === 'draft' || status === 'approved') add(reserved, from, line, line.quantity)
      if (status === 'sent' || status === 'partially_received') add(inTransit, to, line, line.residual)
    }
  const nothing = { reserved: 0, in_transit: 0 }
  return (location: Location, product: Product, option: ProductOption) => {
    if (!reserved.size && !inTransit.size) return nothing
    const place = `${location.key} ${product.id} ${option.name}`
    return { reserved: reserved.get(place) ?? 0, in_transit: inTransit.get(place) ?? 0 }
  }
}
type Pledged = ReturnType<typeof pledgedIn>

/** What counts at a location: pieces there, pieces free, and whether it is time to order. */
function figures(company: Company, location: Location, product: Product, option: ProductOption, pledged: Pledged) {
  const { reserved, in_transit } = pledged(location, product, option)
  const quantity = quantityIn(company, location, option)
  // More can be reserved than is there, for instance when stock was sold after the draft. Free
  // pieces then stop at 0 instead of turning negative, and the reserved figure is capped at the
  // quantity below.
  const available = Math.max(0, quantity - reserved)
  const { rules } = documentsOf(company)
  const rule = rules.size ? rules.get(`${location.key} ${option.id}`) : undefined
  // Without a saved rule the product's own threshold is the minimum and twice that the target.
  const { minimum, target, version } = rule ?? {
    minimum: product.low_stock_threshold,
    target: product.low_stock_threshold * 2,
    version: 0,
  }
  // Pieces already on their way lower the suggestion. With 12 pieces, 4 reserved and a threshold
  // of 10, 8 are free; the target is 20, and with 5 in transit the suggestion is 20 - 8 - 5 = 7.
  // Having exactly the minimum already counts as low.
  const suggested = available <= minimum ? Math.max(0, target - available - in_transit) : 0
  return {
    quantity,
    available,
    reserved: Math.min(reserved, quantity),
    in_transit,
    minimum,
    target,
    rule_version: version,
    suggested,
    isLow: available <= minimum,
  }
}

function stockRow(
  call: Call,
  location: Location,
  product: Product,
  option: ProductOption,
  pledged = pledgedIn(call.company),
) {
  // Takes isLow out of the row, since only the filter and the statistics of `stocks` use it.
  const { isLow: _, ...counted } = figures(call.company, location, product, option, pledged)
  return {
    id: option.id,
    product_id: product.id,
    variant_id: option.name ? option.id : null,
    name: product.name,
    sku: product.sku,
    barcode: product.barcode,
    image_url: option.image_url || product.image_url,
    variant_name: option.name,
    unit: product.unit,
    ...(showsCost(call) && { unit_cost: costOf(product, option) }),
    location_key: location.key,
    location_name: location.name,
    ...counted,
    revision: stockRevision(location, option, counted.quantity, counted.reserved),
    valuation_ready: location.warehouse_id === null,
  }
}
/**
 * Reserved pieces are part of the revision, so a new draft from this location makes an open
 * write-off form stale just as a sale does. createWriteoff compares against this value.
 */
const stockRevision = (location: Location, option: ProductOption, quantity: number, reserved: number) =>
  revisionOf([location.key, option.id, quantity, reserved])

/**
 * The order of the tuple matters: the item route spreads it straight into the arguments of
 * stockRow.
 */
function itemAsked(call: Call): [Location, Product, ProductOption] {
  const { company, query } = call
  const location = locationOf(company, ledgerAsked(call), query.text('location'))
  const product = company.products.get(query.number('product_id'), 'المنتج غير موجود.')
  return [location, product, optionOf(product, query.text('variant_name'))]
}

function valuation(call: Call) {
  const [location, product, option] = itemAsked(call)
  // A missing quantity is taken as 0, which costs 0 and still reports the free pieces and the
  // revision.
  const quantity = call.query.number('quantity') ?? 0
  const { available, revision } = stockRow(call, location, product, option)
  // The warehouse reason comes first, because no quantity could make such stock eligible. For a
  // branch, 5 pieces asked with 3 free are blocked and the cost is null rather than a number.
  const blocked_reason =
    location.warehouse_id !== null
      ? 'لا يوجد أساس كلفة مستقل لمخزون هذا المخزن.'
      : quantity > available
        ? 'الكمية أكبر من المتاح في الموقع.'
        : ''
  return {
    cost: blocked_reason ? null : quantity * costOf(product, option),
    quantity,
    available,
    stock_revision: revision,
    eligible: !blocked_reason,
    blocked_reason,
  }
}

function stocks(call: Call) {
  const { company, query } = call
  const location = locationOf(company, ledgerAsked(call), query.text('location'))
  // Built once for the whole list. Leaving it to the default of stockRow would go through the
  // transfers again for each row shown.
  const pledged = pledgedIn(company)
  const stats = { items: 0, quantity: 0, reserved: 0, reorder: 0 }
  const found: { product: Product; option: ProductOption }[] = []
  for (const product of findProducts(company.products.rows, query.text('q')))
    for (const option of product.options) {
      const { quantity, reserved, isLow } = figures(company, location, product, option, pledged)
      // A branch also lists options it has an entry for at 0 pieces, so that sold-out goods still
      // show up for reordering. A warehouse lists only what it holds.
      const isKept = quantity > 0 || (location.warehouse_id === null && location.branch_id in option.stock)
      if (!isKept || (query.flag('reorder') && !isLow)) continue
      // The statistics count what passed the search and the reorder filter, before the rows go to
      // itemsPage.
      stats.items++
      stats.quantity += quantity
      stats.reserved += reserved
      stats.reorder += Number(isLow)
      found.push({ product, option })
    }
  const show = (row: (typeof found)[number]) => stockRow(call, location, row.product, row.option, pledged)
  return { ...itemsPage(query, found, { show }), stats }
}

function transferOf(call: Call) {
  const ledger = expectLedger(call, call.word('ledger'))
  const transfer = documentsOf(call.company).transfers.get(call.id(), 'سند التحويل غير موجود.')
  // expectLedger has checked the right for the ledger named in the path only. Without this
  // comparison a warehouse transfer could be opened through the branch path by someone who may not
  // use warehouses.
  if (transfer.ledger !== ledger) throw invalid('السند لا يعود لهذا المخزون.')
  return transfer
}

/**
 * Transfer 7 is TR-00007 between branches and WT-00007 between warehouses. Ids come from one
 * table, so the two series share their numbers and have gaps.
 */
const transferNumber = ({ id, ledger }: Transfer) =>
  `${ledger === 'branch' ? 'TR' : 'WT'}-${String(id).padStart(5, '0')}`

function transferRecord(company: Company, transfer: Transfer) {
  return {
    id: transfer.id,
    ledger_kind: transfer.ledger,
    number: transferNumber(transfer),
    from_location: transfer.from,
    to_location: transfer.to,
    from_name: locationOf(company, transfer.ledger, transfer.from).name,
    to_name: locationOf(company, transfer.ledger, transfer.to).name,
    status: transfer.status,
    quantity: sum(transfer.lines, (line) => line.quantity),
    note: transfer.note,
    created_at: transfer.created_at,
    revision: revisionOf(transfer),
  }
}

function transfers(call: Call) {
  const { company, query } = call
  const ledger = ledgerAsked(call)
  const status = query.text('status')
  const location = query.text('location')
  // Status and location narrow the list only when given, and a location matches as source or as
  // destination.
  const listed = documentsOf(company).transfers.rows.filter(
    (transfer) =>
      transfer.ledger === ledger &&
      (!status || transfer.status === status) &&
      (!location || transfer.from === location || transfer.to === location),
  )
  const found = search(listed, query.text('q'), (transfer) => `${transferNumber(transfer)} ${transfer.note}`)
  return itemsPage(query, found.toReversed(), { show: (transfer) => transferRecord(company, transfer) })
}

/** Which steps a transfer and its reader's rights allow now. Only admins send and cancel. */
function stepsOf(call: Call, { status }: Transfer) {
  const { transferApproval } = call.company.settings
  const mayChange = call.can('edit_current_stock')
  const mayOrder = mayChange && call.user.role === 'admin'
  const isSent = status === 'sent'
  // With approval switched on, a draft must be approved before it can be sent; with it off,
  // `approve` stays closed and a draft goes out directly. Transfers approved earlier can be sent
  // either way. After a partial receipt only `resolve` is open, so a second receipt is not
  // possible.
  return {
    approve: mayChange && transferApproval && status === 'draft',
    send: mayOrder && (status === 'approved' || (status === 'draft' && !transferApproval)),
    receive: mayChange && isSent,
    receive_partial: mayChange && isSent,
    resolve: mayChange && status === 'partially_received',
    reject: mayChange && isSent,
    cancel: mayOrder && (status === 'draft' || status === 'approved' || isSent),
  }
}
type Phase = keyof ReturnType<typeof stepsOf>

function transferDetail(call: Call, transfer: Transfer) {
  const { company } = call
  // Turns the steps into flags such as can_approve and can_send. The record type below is derived
  // from the same keys, so a new step shows up in both.
  const steps = Object.entries(stepsOf(call, transfer)).map(([phase, isOpen]) => [`can_${phase}`, isOpen])
  return {
    ...transferRecord(company, transfer),
    ...(Object.fromEntries(steps) as Record<`can_${Phase}`, boolean>),
    approval_required: company.settings.transferApproval,
    lines: transfer.lines.map((line) => {
      const product = company.products.get(line.product_id)
      // Reckoned with the present cost for the full quantity of the line, not for what is still
      // open. It is shown only for branch transfers and to users who may see costs.
      const cost = line.quantity * costOf(product, optionOf(product, line.option))
      return {
        id: line.id,
        product_id: line.product_id,
        name: product.name,
        variant_name: line.option,
        quantity: line.quantity,
        received: line.received,
        sent: ['draft', 'approved'].includes(transfer.status) ? 0 : line.quantity,
        residual: line.residual,
        cost: showsCost(call) && transfer.ledger === 'branch' ? cost : null,
      }
    }),
  }
}

function createTransfer(call: Call): Receipt {
  const { company } = call
  // One ledger covers both ends, so both keys are looked up in it and a transfer cannot lead from
  // a branch to a warehouse.
  const ledger = expectLedger(call, call.word('ledger'))
  const body = call.read(
    z.object({
      reason: text,
      from_location: z.string(),
      to_location: z.string(),
      lines: z
        .array(z.object({ product_id: id, variant_name: text, quantity: z.int().min(1) }))
        .min(1, 'أضف صنفاً واحداً على الأقل.'),
    }),
  )
  const from = locationOf(company, ledger, body.from_location)
  const to = locationOf(company, ledger, body.to_location)
  return transferReceipt(draftTransfer(company, ledger, [from, to], body.lines, body.reason))
}

/** A draft changes no stock, but holds its pieces back at the source. */
export function draftTransfer(
  company: Company,
  ledger: LedgerKind,
  [from, to]: [from: Location, to: Location],
  wanted: { product_id: number; variant_name: string; quantity: number }[],
  note: string,
): Transfer {
  // Source and destination must differ, as `settle` compares the location with the destination to
  // decide whether pieces were received.
  if (from.key === to.key) throw invalid('اختر موقعين مختلفين.')
  const pledged = pledgedIn(company)
  const lines = wanted.map(({ product_id, variant_name, quantity }, index) => {
    const product = company.products.get(product_id, 'أحد المنتجات غير موجود.')
    const option = optionOf(product, variant_name)
    // Measured against free pieces, so what other drafts hold back cannot be promised twice.
    if (figures(company, from, product, option, pledged).available < quantity)
      throw conflict(`المتاح من ${product.name} في ${from.name} لا يكفي.`)
    return { id: index + 1, product_id, option: option.name, quantity, received: 0, residual: 0 }
  })
  // The check above looks at each line alone: with 10 free, two lines of 6 of the same option
  // would both pass. Names are compared as optionOf resolved them. The draft is added only after
  // this, so a refused request leaves no document.
  if (new Set(lines.map((line) => `${line.product_id} ${line.option}`)).size < lines.length)
    throw invalid('لا تكرر الصنف في السند.')
  return documentsOf(company).transfers.add({
    ledger,
    from: from.key,
    to: to.key,
    status: 'draft',
    lines,
    note,
    created_at: timestamp(company.now()),
  })
}

const transferReceipt = ({ id, ledger, status }: Transfer): Receipt => ({
  id,
  type: ledger === 'branch' ? 'stock_transfer' : 'warehouse_transfer',
  ledger_kind: ledger,
  status,
})

/**
 * Lines matter only for a partial receipt and for resolving; the other phases work on the whole
 * transfer and may leave them out.
 */
const phaseBody = z.object({
  reason: text,
  revision: z.string(),
  lines: z
    .array(
      z.object({
        line_id: id,
        received: z.int().min(0).optional(),
        action: z.enum(['late', 'return', 'loss']).optional(),
      }),
    )
    .default([]),
})

function changePhase(call: Call): Receipt {
  const transfer = transferOf(call)
  const body = call.read(phaseBody)
  const phase = call.word('phase') as Phase
  // The revision is compared before the step, so a caller with an outdated view hears about that
  // first. Nothing on the transfer has changed up to the switch.
  expectCurrent(body.revision, revisionOf(transfer))
  if (!stepsOf(call, transfer)[phase]) {
    // Someone who is not an admin gets a refusal of the right for these two phases, whatever state
    // the transfer is in. For the rest the state is named as the cause.
    if ((phase === 'send' || phase === 'cancel') && call.user.role !== 'admin') throw forbidden()
    throw conflict('حالة السند لا تسمح بهذا الإجراء.')
  }
  // If a line id is given twice, the last entry counts.
  const given = new Map(body.lines.map((line) => [line.line_id, line]))
  switch (phase) {
    case 'approve':
      transfer.status = 'approved'
      break
    case 'send':
      // Must come before the loop, which takes pieces line by line and could otherwise stop
      // halfway.
      expectSource(call.company, transfer)
      for (const line of transfer.lines) {
        move(call, transfer, line, transfer.from, -line.quantity)
        line.residual = line.quantity
      }
      transfer.status = 'sent'
      break
    case 'receive':
    case 'receive_partial': {
      // A full receipt takes the sent quantity and ignores the given lines. In a partial one, a
      // line that is left out counts as 0 received and stays open.
      const arrived = (line: TransferLine) =>
        phase === 'receive' ? line.quantity : (given.get(line.id)?.received ?? 0)
      // All lines are checked before the first is settled, so a count that is too high leaves the
      // stock untouched.
      if (transfer.lines.some((line) => arrived(line) > line.residual)) throw invalid('المستلم أكبر من المرسل.')
      for (const line of transfer.lines) settle(call, transfer, line, transfer.to, arrived(line))
      // The residuals decide, not the phase: a partial receipt that names the full quantities ends
      // as received, while 7 of 10 leaves 3 open and the transfer partially received.
      transfer.status = transfer.lines.some((line) => line.residual) ? 'partially_received' : 'received'
      break
    }
    case 'resolve': {
      const open = transfer.lines.filter((line) => line.residual)
      // Each open line needs a fate before the first is booked, as the transfer closes in this
      // step and cannot be resolved again.
      if (open.some((line) => !given.get(line.id)?.action)) throw invalid('حدد مصير كل كمية متبقية.')
      for (const line of open) {
        // Late pieces did arrive and go to the destination, returned ones go back to the source,
        // and lost ones become a write-off. The transfer ends as received in all three cases.
        const action = given.get(line.id)?.action
        if (action === 'loss') loseOnTheWay(call, transfer, line, body.reason)
        else settle(call, transfer, line, action === 'late' ? transfer.to : transfer.from, line.residual)
      }
      transfer.status = 'received'
      break
    }
    case 'reject':
    case 'cancel':
      // Brings back what is on the way. A draft or approved transfer has a residual of 0, so
      // cancelling it moves nothing and merely frees the held pieces by its new status.
      for (const line of transfer.lines) settle(call, transfer, line, transfer.from, line.residual)
      transfer.status = phase === 'reject' ? 'rejected' : 'cancelled'
      break
    default:
      // Fails type checking when a phase is added to stepsOf without a case here.
      return phase satisfies never
  }
  return transferReceipt(transfer)
}

/** Checked for all lines first: a refused transfer has moved nothing. */
function expectSource(company: Company, transfer: Transfer) {
  // Compares with the pieces on hand, not the free ones: this transfer's own draft is among the
  // reserved. With 10 on hand and a draft of 10, the free count would be 0 and the transfer could
  // not be sent.
  const from = locationOf(company, transfer.ledger, transfer.from)
  for (const line of transfer.lines) {
    const product = company.products.get(line.product_id)
    if (quantityIn(company, from, optionOf(product, line.option)) < line.quantity)
      throw conflict(`الكمية المتوفرة من ${product.name} لا تكفي.`)
  }
}

function move(call: Call, transfer: Transfer, line: TransferLine, location: string, change: number) {
  // Lines with nothing to move, such as those left out of a partial receipt, write no movement.
  if (!change) return
  const product = call.company.products.get(line.product_id)
  changeStock(call.company, {
    location: locationOf(call.company, transfer.ledger, location),
    product,
    option: optionOf(product, line.option),
    change,
    type: 'transfer',
    description: `تحويل ${transferNumber(transfer)}`,
    user_id: call.user.id,
    document: { kind: 'transfers', id: transfer.id },
  })
}

/** Ends the way of some pieces at a location. */
function settle(call: Call, transfer: Transfer, line: TransferLine, location: string, quantity: number) {
  // Adds the pieces at the location and takes them off the residual, so the two together stay what
  // was sent. Only pieces that reach the destination count as received, not those returned to the
  // source.
  move(call, transfer, line, location, quantity)
  line.residual -= quantity
  if (location === transfer.to) line.received += quantity
}

function loseOnTheWay(call: Call, transfer: Transfer, line: TransferLine, reason: string) {
  const { company } = call
  const product = company.products.get(line.product_id)
  const option = optionOf(product, line.option)
  // The pieces left the source on sending, so no stock is taken again here. The document shows the
  // loss as if it happened at the source: with 40 held and 3 lost, it goes from 43 to 40.
  const held = quantityIn(company, locationOf(company, transfer.ledger, transfer.from), option)
  addWriteoff(call, {
    ledger: transfer.ledger,
    location: transfer.from,
    product_id: product.id,
    option: option.name,
    quantity: line.residual,
    cost: transfer.ledger === 'branch' ? line.residual * costOf(product, option) : null,
    reason,
    business_date: businessDate(company.now()),
    before: held + line.residual,
    after: held,
  })
  // Cleared only after the write-off has read it for quantity, cost and counts.
  line.residual = 0
}

function writeoffOf(call: Call) {
  const writeoff = documentsOf(call.company).writeoffs.get(call.id(), 'سند التلف غير موجود.')
  // The path names no ledger, so the right is checked against the one stored in the document.
  expectLedger(call, writeoff.ledger)
  return writeoff
}

const writeoffNumber = ({ id }: Writeoff) => `WO-${String(id).padStart(5, '0')}`

function writeoffRecord(call: Call, writeoff: Writeoff) {
  const { company } = call
  return {
    id: writeoff.id,
    number: writeoffNumber(writeoff),
    ledger_kind: writeoff.ledger,
    location_key: writeoff.location,
    location_name: locationOf(company, writeoff.ledger, writeoff.location).name,
    product_id: writeoff.product_id,
    product_name: company.products.get(writeoff.product_id).name,
    variant_name: writeoff.option,
    quantity: writeoff.quantity,
    cost: showsCost(call) ? writeoff.cost : null,
    reason: writeoff.reason,
    business_date: writeoff.business_date,
    before_quantity: writeoff.before,
    after_quantity: writeoff.after,
    reversal_of_id: writeoff.reversal_of_id,
    status: writeoff.status,
    revision: revisionOf(writeoff),
  }
}

function writeoffs(call: Call) {
  const { company, query } = call
  const ledger = ledgerAsked(call)
  const location = query.text('location')
  const listed = documentsOf(company).writeoffs.rows.filter(
    (writeoff) => writeoff.ledger === ledger && (!location || writeoff.location === location),
  )
  const found = search(listed, query.text('q'), (writeoff) => {
    // The product is looked up so that a search also finds write-offs by name and SKU.
    const { name, sku } = company.products.get(writeoff.product_id)
    return `${writeoffNumber(writeoff)} ${name} ${writeoff.option} ${sku} ${writeoff.reason}`
  })
  return itemsPage(query, found.toReversed(), { show: (writeoff) => writeoffRecord(call, writeoff) })
}

/** Records a loss, or with `reversal_of_id` its return, in the documents and in the books. */
function addWriteoff(call: Call, fields: Omit<Writeoff, 'id' | 'status' | 'reversal_of_id'>, original?: Writeoff) {
  // Added first, because its id is needed for the number and the source in the books. Pieces are
  // not moved here: callers do that with takeForWriteoff, except for losses on the way, which left
  // the stock earlier.
  const writeoff = documentsOf(call.company).writeoffs.add({
    ...fields,
    reversal_of_id: original?.id ?? null,
    status: original ? 'reversal' : 'posted',
  })
  const { branch_id } = locationOf(call.company, writeoff.ledger, writeoff.location)
  // A warehouse loss has no cost and changes the value by 0.
  const cost = writeoff.cost ?? 0
  // A loss of 4500 lowers the stock value by 4500, and its reversal raises it by the same amount.
  revalueStock(call.company, original ? cost : -cost, {
    description: `${original ? 'عكس تلف' : 'تلف مخزون'} ${writeoffNumber(writeoff)}`,
    branch_id,
    source: { type: 'writeoff', id: writeoff.id },
  })
  return writeoff
}

const writeoffReceipt = ({ id, ledger, status }: Writeoff): Receipt => ({
  id,
  type: 'inventory_writeoff',
  ledger_kind: ledger,
  status,
})

function createWriteoff(call: Call): Receipt {
  const { company } = call
  const ledger = expectLedger(call, call.word('ledger'))
  const body = call.read(
    z.object({
      reason: text,
      location_key: z.string(),
      product_id: id,
      variant_name: text,
      quantity: z.int().min(1),
      stock_revision: z.string(),
      business_date: date,
    }),
  )
  // The route accepts both ledgers, but a warehouse loss could not be valued. Losses from a
  // warehouse transfer are recorded through `resolve` instead.
  if (ledger === 'warehouse') throw conflict('لا يوجد أساس كلفة مستقل لمخزون هذا المخزن.')
  // Today is still allowed. The dates are compared as text.
  if (body.business_date > businessDate(company.now())) throw invalid('تاريخ التلف لا يكون بعد اليوم.')
  const location = locationOf(company, ledger, body.location_key)
  const product = company.products.get(body.product_id, 'المنتج غير موجود.')
  const option = optionOf(product, body.variant_name)
  // Builds the same row the item page shows, so its revision can be compared with the one the form
  // was opened with. A sale or a draft in between makes them differ.
  const { available, revision } = stockRow(call, location, product, option)
  expectCurrent(body.stock_revision, revision)
  if (body.quantity > available) throw conflict('الكمية أكبر من المتاح في الموقع.')
  return writeoffReceipt(writeOff(call, { ...body, location, product, option }))
}

interface Loss {
  location: Location
  product: Product
  option: ProductOption
  quantity: number
  reason: string
  business_date: string
}

/** Takes lost or broken pieces of a branch out of its stock. */
function writeOff(call: Call, { location, product, option, quantity, reason, business_date }: Loss) {
  // Read before the pieces are taken, as the document keeps the counts on both sides. The document
  // in turn comes before the movement, which carries its number.
  const before = quantityIn(call.company, location, option)
  const writeoff = addWriteoff(call, {
    ledger: 'branch',
    location: location.key,
    product_id: product.id,
    option: option.name,
    quantity,
    cost: quantity * costOf(product, option),
    reason,
    business_date,
    before,
    after: before - quantity,
  })
  takeForWriteoff(call, writeoff, -quantity)
  return writeoff
}

/** Writes off what came back broken to a branch, and gives the document's number. */
export function writeOffDamage(
  call: Call,
  branchId: number,
  damage: Pick<Loss, 'product' | 'option' | 'quantity' | 'reason'>,
) {
  // Free pieces and the user's rights are not checked on this way, so they are the caller's
  // concern. The loss is dated today.
  const location = locationOf(call.company, 'branch', `branch:${branchId}`)
  return writeoffNumber(writeOff(call, { ...damage, location, business_date: businessDate(call.company.now()) }))
}

/** Whether the user may write off a branch's stock. */
export const mayWriteOff = (call: Call) =>
  call.can('edit_current_stock') && call.can('finance.approve') && call.can('finance.view')

/**
 * The change is signed: negative takes pieces for a loss, positive gives them back for a reversal,
 * and the description follows the sign.
 */
function takeForWriteoff(call: Call, writeoff: Writeoff, change: number) {
  const product = call.company.products.get(writeoff.product_id)
  changeStock(call.company, {
    location: locationOf(call.company, writeoff.ledger, writeoff.location),
    product,
    option: optionOf(product, writeoff.option),
    change,
    type: 'writeoff',
    description: `${change < 0 ? 'تلف' : 'عكس تلف'} ${writeoffNumber(writeoff)}`,
    user_id: call.user.id,
    document: { kind: 'writeoffs', id: writeoff.id },
  })
}

function reverseWriteoff(call: Call): Receipt {
  const { company } = call
  const original = writeoffOf(call)
  const body = call.read(z.object({ reason: text, revision: z.string(), business_date: date }))
  expectCurrent(body.revision, revisionOf(original))
  // Also stops the reversal of a reversal, whose status is `reversal` and not `posted`.
  if (original.status !== 'posted') throw conflict('سند التلف معكوس مسبقاً.')
  const option = optionOf(company.products.get(original.product_id), original.option)
  const before = quantityIn(company, locationOf(company, original.ledger, original.location), option)
  // Quantity and cost are copied from the original, not reckoned anew. If the product's cost has
  // changed since, the books still get back exactly what the loss took.
  const { ledger, location, product_id, quantity, cost } = original
  const reversal = addWriteoff(
    call,
    {
      ledger,
      location,
      product_id,
      option: option.name,
      quantity,
      cost,
      reason: body.reason,
      business_date: body.business_date,
      before,
      after: before + quantity,
    },
    original,
  )
  // The pieces go back to the location on the document. For a loss on the way that is the source
  // of the transfer, although they were taken from there by the sending.
  takeForWriteoff(call, reversal, quantity)
  // Closes the original, so that it cannot be reversed twice.
  original.status = 'reversed'
  return writeoffReceipt(reversal)
}

function saveRule(call: Call): Receipt {
  const { company } = call
  const ledger = expectLedger(call, call.word('ledger'))
  const body = call.read(
    z.object({
      location_key: z.string(),
      product_id: id,
      variant_name: text,
      minimum: z.int().min(0),
      target: z.int().min(0),
      rule_version: z.int(),
    }),
  )
  // Target and minimum may be equal. A lower target would leave nothing to suggest for stock that
  // is only just low.
  if (body.target < body.minimum) throw invalid('الرصيد المستهدف أقل من حد الطلب.')
  const location = locationOf(company, ledger, body.location_key)
  const option = optionOf(company.products.get(body.product_id), body.variant_name)
  const { rules } = documentsOf(company)
  // Must be built like the key that `figures` reads, from location key and option id, or the rule
  // would have no effect.
  const place = `${location.key} ${option.id}`
  // The first save has to send version 0 and stores 1. Of two people who both opened version 1,
  // the second to save is refused.
  const version = rules.get(place)?.version ?? 0
  expectCurrent(body.rule_version, version)
  rules.set(place, { minimum: body.minimum, target: body.target, version: version + 1 })
  return { id: option.id, type: 'reorder_rule', ledger_kind: ledger, status: 'saved' }
}

function createWarehouse(call: Call): Receipt {
  // This path names no ledger, so the right to warehouses is asked for explicitly.
  expectLedger(call, 'warehouse')
  const { company } = call
  const { name, code, branch_id, warehouse_kind } = call.read(
    z.object({
      name: requiredText('أدخل اسم المخزن.'),
      code: requiredText('أدخل رمز المخزن.'),
      branch_id: id,
      warehouse_kind: z.enum(['main', 'damaged', 'returns']),
    }),
  )
  const { warehouses } = warehousesOf(company)
  // Codes are unique across the company's warehouses, not just within a branch.
  if (warehouses.rows.some((warehouse) => warehouse.code === code)) throw conflict('رمز المخزن مستخدم مسبقاً.')
  const { id: branchId } = company.branches.get(branch_id)
  // The new warehouse gets no stock entries; quantityIn reads those as 0 until the first movement.
  const warehouse = warehouses.add({ name, code, branch_id: branchId, kind: warehouse_kind })
  return { id: warehouse.id, type: 'warehouse', ledger_kind: 'warehouse', status: 'active' }
}

function movements(call: Call) {
  const { company, query } = call
  expectLedger(call, 'warehouse')
  const { warehouse_id } = locationOf(company, 'warehouse', query.text('location'))
  const productId = query.number('product_id')
  // Without a product id the movements of the whole warehouse are listed.
  const found = warehousesOf(company).movements.filter(
    (movement) => movement.warehouse_id === warehouse_id && (!productId || movement.product_id === productId),
  )
  // Leaves out the warehouse id, which is the same for the whole list. Operations without a label
  // are shown under their own name, and cost is null because warehouse stock isn't valued.
  const show = ({ warehouse_id: _, ...movement }: WarehouseMovement) => ({
    ...movement,
    product_name: company.products.get(movement.product_id).name,
    operation: MOVEMENT_LABELS[movement.operation] ?? movement.operation,
    cost: null,
  })
  return itemsPage(query, found.toReversed(), { show })
}

function print(call: Call) {
  // The route lets only these two words through, so what is not a transfer is a write-off.
  const document = call.word('document') === 'transfers' ? printedTransfer(call) : printedWriteoff(call)
  return printPage(call.company, document)
}

const TRANSFER_STATES: Record<Transfer['status'], string> = {
  draft: 'مسودة',
  approved: 'معتمد',
  sent: 'قيد النقل',
  partially_received: 'مستلم جزئياً',
  received: 'مستلم',
  rejected: 'مرفوض',
  cancelled: 'ملغى',
}

function printedTransfer(call: Call): PrintedDocument {
  // Goes through transferOf and transferDetail, so a printed transfer passes the same ledger
  // checks as the one on screen.
  const { number, from_name, to_name, note, status, created_at, lines } = transferDetail(call, transferOf(call))
  return {
    title: `تحويل مخزني ${number}`,
    facts: [
      ['التاريخ', created_at],
      ['الحالة', TRANSFER_STATES[status]],
      ['من', from_name],
      ['إلى', to_name],
      ['الملاحظة', note],
    ],
    table: {
      columns: ['الصنف', 'الخيار', 'الكمية', 'المستلم'],
      rows: lines.map((line) => [line.name, line.variant_name, line.quantity, line.received]),
    },
  }
}

function printedWriteoff(call: Call): PrintedDocument {
  const { number, location_name, product_name, variant_name, quantity, reason, business_date, status } = writeoffRecord(
    call,
    writeoffOf(call),
  )
  // A reversal is told by its title, while an original that was reversed since keeps its title and
  // shows that as its state.
  return {
    title: `${status === 'reversal' ? 'عكس سند تلف' : 'سند تلف'} ${number}`,
    facts: [
      ['التاريخ', business_date],
      ['الحالة', status === 'reversed' ? 'معكوس' : null],
      ['الموقع', location_name],
      ['الصنف', [product_name, variant_name].filter(Boolean).join(' — ')],
      ['الكمية', quantity],
      ['السبب', reason],
    ],
  }
}

/** The transfers between branches that are under way, with what their goods on the road cost. */
export function openTransfers(company: Company) {
  const branchOf = (key: string) => locationOf(company, 'branch', key).branch_id
  // Drafts and approved transfers are listed too, but with a value of 0, as nothing has left yet.
  // With 10 sent, 4 received and a buying price of 500, the value is 6 * 500 = 3000.
  return documentsOf(company)
    .transfers.rows.filter(
      ({ ledger, status }) => ledger === 'branch' && !['received', 'rejected', 'cancelled'].includes(status),
    )
    .map(({ from, to, lines }) => ({
      from_branch_id: branchOf(from),
      to_branch_id: branchOf(to),
      value: sum(lines, (line) => line.residual * company.products.get(line.product_id).buy_price),
    }))
}
