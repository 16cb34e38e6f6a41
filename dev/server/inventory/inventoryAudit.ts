/*
 * Runs stock audits from the first count to the correction of the stock. An audit takes a snapshot
 * of product options at its locations, then moves from counting through review and approval to
 * posting, and can be paused or reopened on the way. Changes enter through `command`, which checks
 * the caller and hands the work to `run`, and from there to one line or the whole audit. A count
 * needs a ticket that remembers the stock at its start, so goods that move meanwhile make the
 * count void. The audits live in a part of the company that the handlers share.
 */
import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { auditBase, auditContext } from '../../../shared/auditRequests'
import {
  type AuditAction,
  type AuditInvestigation,
  type AuditLine,
  type AuditSession,
  type AuditStatus,
  type AuditValuation,
  auditActions,
} from '../../../shared/inventoryAudit'
import type { Permission } from '../../../shared/session'
import { type Company, partOf } from '../company/company'
import { search, sum } from '../company/lists'
import { quantityOf, revalueStock } from '../company/products'
import type { Product, ProductOption } from '../company/records'
import { timestamp } from '../company/time'
import type { Call } from '../http/call'
import { id, key, requiredText, text } from '../http/input'
import { conflict, forbidden, invalid, notFound } from '../http/refusal'
import { canonical, expectCurrent, revisionOf } from '../http/revisions'
import type { Group } from '../http/router'
import { type PrintedDocument, printPage } from '../output/printPage'
import { documentSheet } from '../output/spreadsheet'
import { costOf } from '../products/products'
import { sessionOf } from '../shell/auth'
import {
  changeStock,
  expectLedger,
  type LedgerKind,
  type Location,
  locationsOf,
  mayUseWarehouses,
  quantityIn,
} from './stockLedgers'
import { draftTransfer } from './stockOperations'

/**
 * Opens the reading routes and lets a command in; `command` then asks for the right that belongs
 * to the action itself.
 */
const viewer: Permission = 'inventory.audit.view'

/**
 * Creation has a route of its own because there is no audit to look up yet. The other commands
 * share one route and name their action in the body.
 */
export const inventoryAudit: Group = {
  data: {
    [`GET ${auditBase}/meta`]: [viewer, meta],
    [`GET ${auditBase}`]: [viewer, list],
    [`POST ${auditBase}`]: [viewer, (call: Call) => command(call, 'create')],
    [`GET ${auditBase}/{id}`]: [viewer, (call: Call) => auditRecord(call, auditOf(call), call.query.flag('valuation'))],
    [`POST ${auditBase}/{id}/commands`]: [viewer, (call: Call) => command(call, actionAsked(call))],
    [`GET ${auditBase}/{id}/lines`]: [viewer, lines],
    [`GET ${auditBase}/{id}/lines/{line}/details`]: [viewer, details],
    [`GET ${auditBase}/{id}/lines/{line}/movements`]: ['inventory.audit.investigate', movements],
    [`GET ${auditBase}/{id}/history`]: [viewer, history],
  },
  raw: {
    [`GET ${auditBase}/{id}/print`]: [
      'inventory.audit.export',
      (call) => printPage(call.company, printed(call, false)),
    ],
    [`GET ${auditBase}/{id}/xlsx`]: [
      'inventory.audit.export',
      (call) => documentSheet(call.company, printed(call, true)),
    ],
  },
}

/** A product option at a location, as the audit counts it. */
interface Line {
  /**
   * Numbers run on through all audits of the company, so two audits do not share a line id.
   */
  id: number
  location: Location
  product: Product
  option: ProductOption
  /**
   * Starts at 1 and rises with each saved count, exclusion and review. Tickets and investigations
   * leave it as it is.
   */
  version: number
  /** Pieces when the audit began. */
  baseline: number
  /**
   * Null means that nobody has counted yet; 0 is a real count of an empty shelf.
   */
  counted: number | null
  /** What the system said when the pieces were counted. */
  expected: number | null
  /**
   * For a count that was sent with its own time, this is that time and not the moment of saving.
   */
  counted_at: string | null
  counted_by: number | null
  notes: string
  /**
   * An excluded line keeps its count but has no difference, so it is not posted.
   */
  excluded: boolean
  /**
   * Starts as `unreviewed` and returns to it with each new count. A review sets `loss`, `surplus`
   * or `unexplained`.
   */
  resolution: string
  resolution_note: string
  reviewed_by: number | null
  reviewed_at: string | null
  /**
   * Stays null after posting when the line had no difference.
   */
  posted_delta: number | null
  /**
   * `state` holds the evidence at the time of the investigation, so that `details` can tell
   * whether the result still holds.
   */
  investigation: { result: AuditInvestigation; state: string } | null
}

/** The right to count a line once. A ticket for counting offline remembers what lay there when it was handed out. */
interface Ticket {
  /**
   * Compared by identity with the lines of the audit, so it must be the same object and not a
   * copy.
   */
  line: Line
  user_id: number
  /**
   * The stock when the ticket was handed out. A count is refused if the stock differs from this at
   * saving.
   */
  expected: number
  isOffline: boolean
}

interface Audit {
  id: number
  title: string
  ledger: LedgerKind
  locations: Location[]
  status: AuditStatus
  /**
   * Rises with commands on the whole audit only. A saved count changes the version of its line and
   * not this one, so people can count different lines side by side.
   */
  version: number
  created_by: number
  created_at: string
  submitted_at: string | null
  /**
   * Reopening clears the approval, so a changed count needs a new one.
   */
  approved_by: number | null
  approved_at: string | null
  posted_by: number | null
  posted_at: string | null
  review_note: string
  lines: Map<number, Line>
  /**
   * Keyed by the ticket's random id. Several people may hold tickets for the same line; pausing
   * and submitting empty the map.
   */
  tickets: Map<string, Ticket>
  /**
   * Only ever appended to, since ids come from its length. Entries about the whole audit have no
   * `line_id`.
   */
  history: {
    id: number
    line_id: number | null
    action: AuditAction
    actor_id: number
    actor_name: string
    created_at: string
    detail: Record<string, unknown>
  }[]
}

/**
 * `seedAudit` gets the part as an argument because this callback has not returned it yet.
 */
export const auditsOf = partOf((company) => {
  const part = {
    audits: [] as Audit[],
    lastLineId: 0,
    /** Options whose cost layers were put right with an earlier audit. */
    valued: new Set<number>(),
  }
  // A company without branch locations starts with no audit.
  const [first] = locationsOf(company, 'branch')
  if (first) seedAudit(company, part, first)
  return part
})
type Part = { audits: Audit[]; lastLineId: number }

/** One audit that has been begun, with some pieces missing and some too many. */
function seedAudit(company: Company, part: Part, location: Location) {
  const at = timestamp(company.now().getTime() - 3 * 3600_000)
  const products = company.products.rows.slice(0, 120)
  const audit = addAudit(
    company,
    part,
    { title: 'جرد رفوف المعرض', ledger: 'branch', locations: [location], at },
    products,
  )
  for (const line of [...audit.lines.values()].slice(0, 24)) {
    const expected = quantityIn(company, location, line.option)
    const difference = line.id % 7 === 0 ? -1 : line.id % 11 === 0 ? 2 : 0
    // Version 2 is what a line has after one saved count.
    Object.assign(line, {
      counted: Math.max(0, expected + difference),
      expected,
      counted_at: at,
      counted_by: 4,
      version: 2,
    })
  }
}

function addAudit(
  company: Company,
  part: Part,
  { title, ledger, locations, at }: Pick<Audit, 'title' | 'ledger' | 'locations'> & { at: string },
  products: readonly Product[] = company.products.rows,
  created_by = 1,
): Audit {
  const lines = new Map<number, Line>()
  for (const location of locations)
    for (const product of products)
      for (const option of product.options) {
        const baseline = quantityIn(company, location, option)
        // An option with no pieces still gets a line where the branch lists it, so that a surplus
        // can be counted there. A location that neither holds nor lists the option gets none.
        if (!baseline && !(location.warehouse_id === null && location.branch_id in option.stock)) continue
        const lineId = ++part.lastLineId
        // Product and option are kept as references, so later looks at the stock through this line
        // see the current figures. Only `baseline` stays fixed.
        lines.set(lineId, {
          id: lineId,
          location,
          product,
          option,
          version: 1,
          baseline,
          counted: null,
          expected: null,
          counted_at: null,
          counted_by: null,
          notes: '',
          excluded: false,
          resolution: 'unreviewed',
          resolution_note: '',
          reviewed_by: null,
          reviewed_at: null,
          posted_delta: null,
          investigation: null,
        })
      }
  // The id comes from the number of audits, which works as long as none is removed from the list.
  const audit: Audit = {
    id: part.audits.length + 1,
    title,
    ledger,
    locations,
    status: 'counting',
    version: 1,
    created_by,
    created_at: at,
    submitted_at: null,
    approved_by: null,
    approved_at: null,
    posted_by: null,
    posted_at: null,
    review_note: '',
    lines,
    tickets: new Map(),
    history: [],
  }
  part.audits.push(audit)
  return audit
}

/**
 * Handlers for an existing audit find it here, so the check on its ledger applies to reading,
 * printing and commands alike.
 */
function auditOf(call: Call): Audit {
  const audit = auditsOf(call.company).audits.find((audit) => audit.id === call.id())
  if (!audit) throw notFound('جلسة الجرد غير موجودة.')
  expectLedger(call, audit.ledger)
  return audit
}
function lineOf(audit: Audit, lineId: number): Line {
  // The search stays within this audit: a line id from another audit counts as not found.
  const line = audit.lines.get(lineId)
  if (!line) throw notFound('صنف الجرد غير موجود.')
  return line
}

/** Besides the audit's own rights, those that turn differences into transfers and postings. */
const SHOWN_PERMISSIONS: Permission[] = [
  'inventory.audit.view',
  'inventory.audit.count',
  'inventory.audit.system',
  'inventory.audit.cost',
  'inventory.audit.investigate',
  'inventory.audit.review',
  'inventory.audit.approve',
  'inventory.audit.post',
  'inventory.audit.export',
  'can_manage_inventory',
  'edit_current_stock',
  'finance.approve',
]

/**
 * Tells the client what to offer: places where the caller can start an audit, and which of the
 * listed rights the caller has. Without access to warehouses their list is empty.
 */
function meta(call: Call) {
  const { company } = call
  return {
    locations: {
      branch: locationsOf(company, 'branch').filter((location) => call.sees(location.branch_id)),
      warehouse: mayUseWarehouses(call) ? locationsOf(company, 'warehouse') : [],
    },
    permissions: SHOWN_PERMISSIONS.filter((permission) => call.can(permission)),
    capabilities: { offline: true, valuation: true, transfer_drafts: true },
  }
}

const currentOf = (company: Company, line: Line) => quantityIn(company, line.location, line.option)
/**
 * Zero has three meanings: matched, not counted or excluded. Callers that need to tell them apart
 * look at `counted` and `excluded` as well. With 8 counted and 10 expected the result is -2.
 */
const differenceOf = (line: Line) =>
  line.counted === null || line.expected === null || line.excluded ? 0 : line.counted - line.expected
/** The stock has moved since the line was counted: its count says nothing any more. */
const isOutdated = (company: Company, audit: Audit, line: Line) =>
  audit.status !== 'posted' && !line.excluded && line.counted !== null && currentOf(company, line) !== line.expected

/**
 * The order of the checks matters. Exclusion hides everything else, and an outdated count shows as
 * a conflict before its difference is looked at.
 */
function lineStatus(call: Call, audit: Audit, line: Line): AuditLine['status'] {
  if (line.excluded) return 'excluded'
  if (line.counted === null) return 'uncounted'
  if (isOutdated(call.company, audit, line)) return 'conflict'
  // Someone without the right to see system figures learns only that the line was counted, not
  // whether it matched.
  if (!call.can('inventory.audit.system')) return 'counted'
  const difference = differenceOf(line)
  return difference < 0 ? 'shortage' : difference > 0 ? 'surplus' : 'matched'
}

function auditRecord(call: Call, audit: Audit, withValuation = false): AuditSession {
  const { company } = call
  const lines = [...audit.lines.values()]
  // A line that was counted and later excluded belongs to `excluded` only. So 100 lines with 60
  // counted and 5 excluded leave 35 uncounted.
  const counted = lines.filter((line) => line.counted !== null && !line.excluded)
  // Differences of -1, -2 and 4 give 3 shortage units, 4 surplus units and a net of 1. These
  // figures are absent for callers who may not see the system's side, so readers must cope without
  // them.
  const differences = counted.map(differenceOf)
  const shortages = differences.filter((difference) => difference < 0)
  const surpluses = differences.filter((difference) => difference > 0)
  const excluded = sum(lines, (line) => Number(line.excluded))
  const { id, title, status, version, created_by, created_at, submitted_at } = audit
  return {
    id,
    number: `IA-${String(id).padStart(4, '0')}`,
    title,
    ledger_kind: audit.ledger,
    locations: audit.locations,
    status,
    version,
    created_by,
    created_by_name: company.userName(created_by),
    created_at,
    submitted_at,
    approved_by: audit.approved_by,
    approved_at: audit.approved_at,
    posted_by: audit.posted_by,
    posted_at: audit.posted_at,
    review_note: audit.review_note,
    ...(withValuation && call.can('inventory.audit.cost') && { valuation_review: valuationOf(company, audit) }),
    stats: {
      planned: lines.length,
      counted: counted.length,
      uncounted: lines.length - counted.length - excluded,
      excluded,
      ...(call.can('inventory.audit.system') && {
        unreviewed: sum(counted, (line) => Number(line.resolution === 'unreviewed' && differenceOf(line) !== 0)),
        matched: differences.length - shortages.length - surpluses.length,
        shortage: shortages.length,
        surplus: surpluses.length,
        shortage_units: -sum(shortages, (difference) => difference),
        surplus_units: sum(surpluses, (difference) => difference),
        net_units: sum(differences, (difference) => difference),
      }),
    },
  }
}

/** Some old cost layers did not follow the stock; posting a difference on them needs them put right. */
function valuationOf(company: Company, audit: Audit): AuditValuation {
  const { valued } = auditsOf(company)
  // Only branch audits are concerned, and only lines with a difference. An option drops out once
  // an audit has posted it, because `post` adds it to `valued`.
  const stale = [...audit.lines.values()].filter(
    (line) =>
      audit.ledger === 'branch' && differenceOf(line) && line.option.id % 17 === 0 && !valued.has(line.option.id),
  )
  // The old layers hold two pieces more than the system says. With 10 in the system at a cost of
  // 5, they go from 12 pieces worth 60 to 10 worth 50, and 2 pieces worth 10 are removed.
  const items = stale.map((line) => {
    const system = line.expected ?? 0
    const cost = costOf(line.product, line.option)
    return {
      line_id: line.id,
      location_key: line.location.key,
      product_name: line.product.name,
      variant_name: line.option.name,
      system_quantity: system,
      counted_quantity: line.counted ?? 0,
      layer_quantity_before: system + 2,
      layer_value_before: (system + 2) * cost,
      layer_value_after: system * cost,
      removed_quantity: 2,
      removed_value: 2 * cost,
      added_quantity: 0,
      added_value: 0,
    }
  })
  // The fingerprint follows from the audit and these items, so a changed count or cost gives
  // another one, and `post` refuses an agreement to the earlier figures.
  return {
    method: 'fifo_on_hand_basis_v1',
    fingerprint: revisionOf([audit.id, items]),
    affected_lines: items.length,
    removed_units: 2 * items.length,
    added_units: 0,
    note: items.length ? 'طبقات أقدم من رصيد الفرع الحالي.' : '',
    items,
  }
}

/**
 * Figures from the system become null for callers without the right to them, so that they count
 * blind. Before the first count the expected quantity is the current stock.
 */
function lineRecord(call: Call, audit: Audit, line: Line): AuditLine {
  const { company } = call
  const { location, product, option } = line
  const seesSystem = call.can('inventory.audit.system')
  // Offline tickets are left out. When several people count the line at once, the record names the
  // holder of the oldest open ticket.
  const open = [...audit.tickets.values()].find((ticket) => ticket.line === line && !ticket.isOffline)
  const cost = costOf(product, option)
  const posted = line.posted_delta
  return {
    id: line.id,
    location_key: location.key,
    branch_id: location.branch_id,
    warehouse_id: location.warehouse_id,
    product: {
      id: product.id,
      name: product.name,
      sku: product.sku,
      barcode: product.barcode,
      image_url: option.image_url || product.image_url,
      model: product.brand,
      variant_id: option.id,
      variant_name: option.name,
      unit: product.unit,
      ...(call.can('inventory.audit.cost') && { unit_cost: cost }),
    },
    version: line.version,
    counted_quantity: line.counted,
    expected_quantity: seesSystem ? (line.expected ?? currentOf(company, line)) : null,
    baseline_quantity: seesSystem ? line.baseline : null,
    current_quantity: seesSystem ? currentOf(company, line) : null,
    difference: seesSystem && line.counted !== null ? differenceOf(line) : null,
    status: lineStatus(call, audit, line),
    conflict: isOutdated(company, audit, line),
    counted_at: line.counted_at,
    counted_by: line.counted_by,
    notes: line.notes,
    excluded: line.excluded,
    resolution: line.resolution,
    resolution_note: line.resolution_note,
    reviewed_by: line.reviewed_by,
    reviewed_at: line.reviewed_at,
    posted_delta: posted,
    posted_cost: posted === null ? null : posted * cost,
    movement_id: null,
    journal_entry_id: null,
    count_open: open !== undefined,
    count_open_by: open?.user_id ?? null,
  }
}

/**
 * Size is held between 1 and 200 and the page at 1 or more. With 60 rows at 25 a page, page 3
 * shows rows 51 to 60; a page past the end is empty, and an empty result still reports one page.
 */
function paged<Row, Shown>(call: Call, found: readonly Row[], show: (row: Row) => Shown, usualSize = 25) {
  const page = Math.max(1, call.query.number('page') ?? 1)
  const page_size = Math.min(200, Math.max(1, call.query.number('page_size') ?? usualSize))
  const items = found.slice((page - 1) * page_size, page * page_size).map(show)
  const total_pages = Math.max(1, Math.ceil(found.length / page_size))
  return { items, page, page_size, total: found.length, total_pages }
}

function list(call: Call) {
  const status = call.query.text('status')
  // Seeing one of its locations is enough to have the audit listed. Warehouse audits need access
  // to warehouses as well.
  const found = auditsOf(call.company).audits.filter(
    (audit) =>
      (!status || audit.status === status) &&
      (audit.ledger === 'branch' || mayUseWarehouses(call)) &&
      audit.locations.some((location) => call.sees(location.branch_id)),
  )
  return paged(call, found.toReversed(), (audit) => auditRecord(call, audit))
}

function lines(call: Call) {
  const { query } = call
  const audit = auditOf(call)
  const typed = query.text('q')
  const location = query.text('location_key')
  const status = query.text('status')
  // Location and `counted` narrow the lines first, and the status is tested on what is left.
  const isWanted = (line: Line) => {
    if (location && line.location.key !== location) return false
    if (query.flag('counted') && line.counted === null) return false
    if (!status || status === 'all') return true
    // This is a filter of its own and not a line status. It also takes in counted lines without a
    // difference, which the `unreviewed` figure in `auditRecord` leaves out.
    if (status === 'unreviewed') return line.counted !== null && line.resolution === 'unreviewed' && !line.excluded
    // Goes through the status as the caller sees it: without the right to system figures, a search
    // for `shortage` finds nothing.
    return lineStatus(call, audit, line) === status
  }
  const inScope = [...audit.lines.values()].filter(isWanted)
  // An exact search compares the whole barcode, code or product id, as a scanner gives it, and
  // returns each option of the product that is in scope.
  const found = query.flag('exact')
    ? inScope.filter(({ product }) => [product.barcode, product.sku, String(product.id)].includes(typed))
    : search(
        inScope,
        typed,
        ({ product, option }) => `${product.name} ${option.name} ${product.sku} ${product.barcode}`,
      )
  return paged(call, found, (line) => lineRecord(call, audit, line))
}

/** What an investigation has seen; once this changes its result is stale. */
const evidenceState = (company: Company, line: Line) => canonical([line.counted, currentOf(company, line)])

function details(call: Call) {
  const audit = auditOf(call)
  const line = lineOf(audit, call.id('line'))
  // A recount that gives the same number with unchanged stock leaves the result fresh, because
  // only these two figures are compared.
  const { investigation } = line
  return {
    line: lineRecord(call, audit, line),
    investigation: investigation?.result ?? null,
    investigation_stale: investigation !== null && investigation.state !== evidenceState(call.company, line),
  }
}

const MOVEMENT_KINDS: Record<string, string> = {
  transfer: 'stock_transfer',
  adjustment: 'manual_adjustment',
  audit: 'inventory_count_adjustment',
}

/**
 * Gives the line's movements in steps of 20, newest first. A line in a warehouse has none here,
 * since the filter accepts branch locations only.
 */
function movements(call: Call) {
  const { company } = call
  const { location, product, option } = lineOf(auditOf(call), call.id('line'))
  // Without `before_id` the limit is infinite, so the first step starts at the newest movement.
  const before = call.query.number('before_id') ?? Number.POSITIVE_INFINITY
  const found = company.stockMovements
    .filter(
      (movement) =>
        movement.id < before &&
        movement.product_id === product.id &&
        movement.option === option.name &&
        movement.branch_id === location.branch_id &&
        location.warehouse_id === null,
    )
    .reverse()
  const items = found.slice(0, 20).map((movement) => ({
    id: movement.id,
    kind: MOVEMENT_KINDS[movement.type] ?? movement.type,
    quantity: movement.change,
    before: movement.balance_after - movement.change,
    after: movement.balance_after,
    created_at: movement.at,
    actor_id: movement.user_id,
    reason: movement.description,
    source_type: movement.document?.kind ?? null,
    source_id: movement.document?.id ?? null,
    unit_cost: call.can('inventory.audit.cost') ? costOf(product, option) : null,
  }))
  // The last id shown is the limit for the next step. With 45 movements the steps give 20, 20 and
  // 5, and the last one answers null.
  return { items, next_before_id: found.length > items.length ? (items.at(-1)?.id ?? null) : null }
}

function history(call: Call) {
  const lineId = call.query.number('line_id')
  // Asking for one line leaves out the entries about the whole audit, as their `line_id` is null.
  const found = auditOf(call).history.filter((entry) => !lineId || entry.line_id === lineId)
  const { total_pages: _, ...page } = paged(call, found.toReversed(), (entry) => entry, 30)
  return page
}

/**
 * Serves audits and lines alike. The key type makes the compiler demand a label for each new
 * status.
 */
const STATES: Record<AuditStatus | AuditLine['status'], string> = {
  counting: 'قيد الجرد',
  paused: 'متوقف مؤقتاً',
  pending_review: 'بانتظار المراجعة',
  approved: 'معتمد',
  posted: 'مرحّل',
  matched: 'مطابق',
  shortage: 'نقص',
  surplus: 'زيادة',
  uncounted: 'غير مجرود',
  counted: 'تم العد',
  conflict: 'أعد العد',
  excluded: 'مستبعد',
}

/** The count with its differences; on paper without what nobody has counted. */
function printed(call: Call, withUncounted: boolean): PrintedDocument {
  // The figures come from `auditRecord` and `lineRecord`, so the caller's rights limit a printed
  // report just as they limit the screen.
  const audit = auditOf(call)
  const { number, title, status, created_by_name, created_at, posted_at, stats } = auditRecord(call, audit)
  const names = new Map(audit.locations.map(({ key, name }) => [key, name]))
  const shown = [...audit.lines.values()]
    .filter((line) => withUncounted || line.counted !== null)
    .map((line) => lineRecord(call, audit, line))
  // Decides both the column titles and the figures in each row; the two must change together or
  // the cells shift under wrong titles.
  const seesSystem = call.can('inventory.audit.system')
  return {
    title: `تقرير الجرد ${number} — ${title}`,
    facts: [
      ['المواقع', [...names.values()].join('، ')],
      ['الحالة', STATES[status]],
      ['بدأ في', created_at],
      ['بدأه', created_by_name],
      ['رُحّل في', posted_at],
      ['الأصناف المجرودة', `${stats.counted} من ${stats.planned}`],
    ],
    table: {
      columns: [
        'الصنف',
        'الخيار',
        'الرمز',
        'الموقع',
        ...(seesSystem ? ['النظام', 'المعدود', 'الفرق'] : ['المعدود']),
        'الحالة',
      ],
      rows: shown.map(({ product, location_key, counted_quantity, expected_quantity, difference, status }) => {
        const figures = seesSystem ? [expected_quantity, counted_quantity, difference] : [counted_quantity]
        return [
          product.name,
          product.variant_name,
          product.sku,
          names.get(location_key) ?? '',
          ...figures.map((figure) => figure ?? ''),
          STATES[status],
        ]
      }),
    },
    totals: [
      ['قطع ناقصة', stats.shortage_units ?? null],
      ['قطع زائدة', stats.surplus_units ?? null],
      ['صافي الفرق', stats.net_units ?? null],
    ],
  }
}

/**
 * `hasOwn` keeps inherited names such as `toString` from passing as actions. `create` is refused
 * because this route already names an audit. After both checks the cast holds.
 */
function actionAsked(call: Call): AuditAction {
  const { action } = call.read(z.object({ action: text }))
  if (action === 'create' || !Object.hasOwn(auditActions, action)) throw invalid('إجراء الجرد غير معروف.')
  return action as AuditAction
}

/**
 * The way in for each change to an audit. The right for the action comes first, then the context,
 * and the work itself stays inside the `once` callback so that the idempotency key covers all of
 * it.
 */
function command(call: Call, action: AuditAction) {
  call.need(`inventory.audit.${auditActions[action].permission}`)
  const { idempotency_key, audit_context } = call.read(z.object({ idempotency_key: key, audit_context: z.unknown() }))
  // The context in the request must equal the one of the present session. A count made offline is
  // refused if its sender has switched to another branch since.
  const own = auditContext(sessionOf(call.company, call.user, call.branchId))
  if (canonical(audit_context) !== canonical(own)) throw forbidden('طلب الجرد يعود لشركة أو موظف أو فرع مختلف')
  return call.once(idempotency_key, [call.request.path, call.request.body], () =>
    action === 'create' ? create(call) : run(call, auditOf(call), action),
  )
}

function create(call: Call) {
  const { company } = call
  const body = call.read(
    z.object({
      ledger_kind: z.enum(['branch', 'warehouse']),
      location_keys: z.array(z.string()).min(1, 'اختر موقعاً واحداً على الأقل.'),
      title: text,
    }),
  )
  const ledger = expectLedger(call, body.ledger_kind)
  const locations = locationsOf(company, ledger).filter(
    (location) => body.location_keys.includes(location.key) && call.sees(location.branch_id),
  )
  // Fewer locations than keys means that one is unknown or out of the caller's sight. The whole
  // request fails then, instead of starting a smaller audit than asked.
  if (locations.length < body.location_keys.length) throw invalid('أحد المواقع غير متاح لك.')
  const title = body.title || `جرد ${locations.map((location) => location.name).join('، ')}`
  const at = timestamp(company.now())
  // Passing undefined brings in the default, which is the whole catalogue; the seed passes a short
  // list instead.
  const audit = addAudit(company, auditsOf(company), { title, ledger, locations, at }, undefined, call.user.id)
  note(call, audit, 'create', null, {})
  return { session_id: audit.id, version: audit.version }
}

/**
 * Name and time are written into the entry itself, so the history reads the same when the user's
 * name changes later.
 */
function note(call: Call, audit: Audit, action: AuditAction, line: Line | null, detail: Record<string, unknown>) {
  audit.history.push({
    id: audit.history.length + 1,
    line_id: line?.id ?? null,
    action,
    actor_id: call.user.id,
    actor_name: call.user.name,
    created_at: timestamp(call.company.now()),
    detail,
  })
}

function expectStatus(audit: Audit, ...allowed: AuditStatus[]) {
  if (!allowed.includes(audit.status)) throw conflict('حالة الجلسة لا تسمح بهذا الإجراء.')
}

type LineAction =
  | 'begin_count'
  | 'save_count'
  | 'save_offline_count'
  | 'cancel_count'
  | 'exclude'
  | 'release_ticket'
  | 'review_line'
  | 'investigate'
  | 'transfer_draft'
/**
 * These names must equal those in `LineAction`; the compiler does not compare them. A name missing
 * here would go to `runOnAudit`, which has no case for it.
 */
const isLineAction = (action: AuditAction): action is LineAction =>
  ['begin_count', 'save_count', 'save_offline_count', 'cancel_count', 'exclude'].includes(action) ||
  ['release_ticket', 'review_line', 'investigate', 'transfer_draft'].includes(action)

/**
 * `prepare_offline` is taken out first because it concerns many lines and carries no version.
 */
function run(call: Call, audit: Audit, action: AuditAction) {
  if (action === 'prepare_offline') return prepareOffline(call, audit)
  if (!isLineAction(action)) return runOnAudit(call, audit, action as Exclude<AuditAction, LineAction>)
  const line = lineOf(audit, call.read(z.object({ line_id: id })).line_id)
  const receipt = runOnLine(call, audit, line, action)
  // The version is read after the action has run, so the client gets the one that its next command
  // must send.
  return { session_id: audit.id, line_id: line.id, version: line.version, ...receipt }
}

/**
 * Line actions that take a reason insist on it, while `auditCommand` lets it be empty and only
 * reopening demands one.
 */
const reason = requiredText('اكتب سبب الإجراء.')

function runOnLine(call: Call, audit: Audit, line: Line, action: LineAction): object {
  const { company } = call
  // The client must have seen the latest state of the line before it changes anything. An
  // investigation leaves count and review alone and needs no version.
  if (action !== 'investigate') expectCurrent(call.read(z.object({ version: z.int() })).version, line.version)
  switch (action) {
    case 'begin_count': {
      expectStatus(audit, 'counting')
      if (line.excluded) throw conflict('الصنف مستبعد من الجرد.')
      // Collected before the new ticket is handed out, so that this one is not among them. Others
      // counting the same line do not stop the count; the client is only told how many there are.
      const others = [...audit.tickets.values()].filter((ticket) => ticket.line === line && !ticket.isOffline)
      const { ticket, expected } = handOutTicket(call, audit, line, false)
      return {
        ticket,
        started_at: timestamp(company.now()),
        concurrent_counts: others.length,
        ...(call.can('inventory.audit.system') && { expected_quantity: expected }),
      }
    }
    // Both actions save in the same way; the name only makes a difference in the history.
    case 'save_count':
    case 'save_offline_count':
      saveCount(call, audit, line, action)
      return {}
    case 'cancel_count':
      audit.tickets.delete(ticketOf(call, audit, line))
      return {}
    // Works both ways: `excluded: false` brings the line back with the count that it had.
    case 'exclude': {
      expectStatus(audit, 'counting', 'pending_review')
      const body = call.read(z.object({ excluded: z.boolean(), reason }))
      Object.assign(line, { excluded: body.excluded, version: line.version + 1 })
      note(call, audit, action, line, { reason: body.reason })
      return {}
    }
    // Ends the counting of this line for everybody, online and offline. Holders of these tickets
    // have to begin again.
    case 'release_ticket':
      for (const [ticket, held] of audit.tickets) if (held.line === line) audit.tickets.delete(ticket)
      note(call, audit, action, line, call.read(z.object({ reason })))
      return {}
    case 'review_line': {
      expectStatus(audit, 'counting', 'pending_review')
      // Comes before the look at the difference, which means nothing once the stock has moved.
      if (isOutdated(company, audit, line)) throw conflict('تغيّر المخزون بعد العد؛ أعد عد الصنف.')
      if (!differenceOf(line)) throw conflict('لا يوجد فرق للمراجعة.')
      // `unexplained` records that someone has looked, but `expectSettled` still refuses it, so
      // the audit cannot be approved with it.
      const body = call.read(z.object({ resolution: z.enum(['loss', 'surplus', 'unexplained']), reason }))
      Object.assign(line, {
        resolution: body.resolution,
        resolution_note: body.reason,
        reviewed_by: call.user.id,
        reviewed_at: timestamp(company.now()),
        version: line.version + 1,
      })
      note(call, audit, action, line, { reason: body.reason })
      return {}
    }
    case 'investigate':
      // The result shows the system's quantities, so the right to investigate is not enough by
      // itself.
      call.need('inventory.audit.system')
      if (line.counted === null) throw conflict('عُد الصنف أولاً.')
      line.investigation = { result: investigate(company, audit, line), state: evidenceState(company, line) }
      note(call, audit, action, line, {})
      return {}
    case 'transfer_draft':
      return draftFromDifference(call, audit, line)
    // Adding a line action without a case here fails to compile.
    default:
      return action satisfies never
  }
}

function handOutTicket(call: Call, audit: Audit, line: Line, isOffline: boolean) {
  // A user holds at most one online and one offline ticket for a line. Asking again makes the
  // earlier one void.
  for (const [ticket, held] of audit.tickets)
    if (held.line === line && held.user_id === call.user.id && held.isOffline === isOffline)
      audit.tickets.delete(ticket)
  const ticket = randomUUID()
  // The same figure goes into the ticket and back to the caller, so what the client may show is
  // what `saveCount` compares with.
  const expected = currentOf(call.company, line)
  audit.tickets.set(ticket, { line, user_id: call.user.id, expected, isOffline })
  return { ticket, expected }
}

/** The user's own ticket for the line, as the body names it. */
function ticketOf(call: Call, audit: Audit, line: Line) {
  // A ticket that is gone, belongs to another line or belongs to another user gets the same
  // answer: begin the count again.
  const { ticket } = call.read(z.object({ ticket: key }))
  const held = audit.tickets.get(ticket)
  if (held?.line !== line || held.user_id !== call.user.id) throw conflict('أُغلق إدخال هذا الصنف؛ ابدأ العد من جديد.')
  return ticket
}

/**
 * The checks all come before the first change, so a refused count leaves the line, its review and
 * the ticket as they were.
 */
function saveCount(call: Call, audit: Audit, line: Line, action: 'save_count' | 'save_offline_count') {
  expectStatus(audit, 'counting')
  const { company } = call
  const ticket = ticketOf(call, audit, line)
  const { quantity, notes, counted_at } = call.read(
    z.object({ quantity: z.int().min(0).max(1_000_000_000), notes: text, counted_at: z.string().optional() }),
  )
  // `ticketOf` has just found this ticket, so the fallback only satisfies the types.
  const expected = audit.tickets.get(ticket)?.expected ?? 0
  // If 10 pieces lay there at the start and one was sold during the count, 9 is not 10 and the
  // count is refused. Only quantities are compared, so a piece that left and came back does not
  // matter.
  if (currentOf(company, line) !== expected) throw conflict('تحرك مخزون الصنف أثناء العد؛ أعد عده.')
  // Must stand before the assignment, because `before` reads the old count.
  note(call, audit, action, line, { before: line.counted, after: quantity, notes })
  // A new count wipes the review, as the old explanation belonged to another difference.
  Object.assign(line, {
    counted: quantity,
    expected,
    notes,
    counted_at: timestamp(counted_at ? Date.parse(counted_at) : company.now()),
    counted_by: call.user.id,
    resolution: 'unreviewed',
    resolution_note: '',
    reviewed_by: null,
    reviewed_at: null,
    version: line.version + 1,
  })
  // A ticket is good for one count; a correction needs a new one.
  audit.tickets.delete(ticket)
}

function prepareOffline(call: Call, audit: Audit) {
  expectStatus(audit, 'counting')
  const { line_ids } = call.read(z.object({ line_ids: z.array(id).min(1).max(1_000) }))
  const issued_at = timestamp(call.company.now())
  // Each line gets its own ticket with the stock of this moment. If a line id comes twice, only
  // its last ticket works.
  const records = line_ids.map((lineId) => {
    const line = lineOf(audit, lineId)
    const { ticket, expected } = handOutTicket(call, audit, line, true)
    return {
      line: lineRecord(call, audit, line),
      ticket,
      version: line.version,
      issued_at,
      ...(call.can('inventory.audit.system') && { expected_quantity: expected }),
    }
  })
  // One entry stands for the whole batch and holds only the number of lines.
  note(call, audit, 'prepare_offline', null, { lines: line_ids.length })
  // The snapshot and records were shaped by these two rights, so the answer says which of them
  // applied.
  const shown: Permission[] = ['inventory.audit.system', 'inventory.audit.cost']
  return {
    session_id: audit.id,
    snapshot: auditRecord(call, audit),
    snapshot_permissions: shown.filter((permission) => call.can(permission)),
    records,
  }
}

/** Looks for what could explain a difference: the opposite difference elsewhere, and goods on their way. */
function investigate(company: Company, audit: Audit, line: Line): AuditInvestigation {
  const difference = differenceOf(line)
  // The same option at the audit's other locations. Locations outside the audit are not looked at.
  const others = [...audit.lines.values()].filter((other) => other !== line && other.option === line.option)
  // The product is negative only when the signs differ: -2 here and 3 there give -6. A line
  // without a difference makes it zero and finds nothing.
  const opposite = others.filter((other) => differenceOf(other) * difference < 0)
  // Only orders being shipped from the line's own branch count, and of these the last five.
  const orders = company.orders.rows
    .filter(
      (order) =>
        order.status === 'جاري الشحن' &&
        order.branch_id === line.location.branch_id &&
        order.items.some((item) => item.product_id === line.product.id && item.option === line.option.name),
    )
    .slice(-5)
  const counted = [line, ...others].filter((other) => other.counted !== null)
  // Complete means that the line and each of the others have a count: with two others, three
  // counts are needed.
  const isComplete = counted.length === others.length + 1
  // A sum with uncounted lines in it would look like a shortage, so the totals stay null until the
  // comparison is complete.
  const total = (of: (line: Line) => number) => (isComplete ? sum([line, ...others], of) : null)
  const isMatched = difference === 0
  // An opposite difference takes precedence in the message. Orders alone make the result
  // `possible`, while the message still says that nothing is proven. Neither counts for a matched
  // line.
  return {
    classification: isMatched ? 'matched' : opposite.length || orders.length ? 'possible' : 'unexplained',
    message: isMatched
      ? 'العد يطابق النظام.'
      : opposite.length
        ? 'يوجد فرق معاكس في موقع آخر.'
        : 'لا يوجد تفسير مثبت للفرق.',
    difference,
    system_quantity: line.expected ?? 0,
    counted_quantity: line.counted ?? 0,
    current_quantity: currentOf(company, line),
    comparisons: others.map((other) => ({
      line_id: other.id,
      location_key: other.location.key,
      system_quantity: other.expected ?? currentOf(company, other),
      counted_quantity: other.counted,
      difference: other.counted === null ? null : differenceOf(other),
      observed: other.counted !== null,
      conflict: isOutdated(company, audit, other),
    })),
    evidence: [
      ...(opposite.length
        ? [
            {
              kind: 'opposite_count',
              classification: 'possible',
              message: 'فرق معاكس للصنف نفسه في موقع آخر من الجلسة.',
              references: opposite.map((other) => ({
                line_id: other.id,
                location_key: other.location.key,
                quantity: Math.abs(differenceOf(other)),
              })),
            },
          ]
        : []),
      ...(orders.length && !isMatched
        ? [
            {
              kind: 'orders',
              classification: 'possible',
              message: 'طلبات قيد الشحن تحتوي الصنف.',
              references: orders.map((order) => ({
                kind: 'invoice',
                id: order.id,
                number: String(order.id),
                status: order.status,
              })),
            },
          ]
        : []),
    ],
    company_comparison: {
      scope: 'session',
      complete: isComplete,
      system_total: total((other) => other.expected ?? 0),
      counted_total: total((other) => other.counted ?? 0),
      net_difference: total(differenceOf),
      note: `رصيد الشركة الحالي من المنتج ${quantityOf(line.product, null)} قطعة.`,
    },
    coverage: {
      locations: isComplete ? 'checked' : 'incomplete',
      transfers: 'checked',
      orders: 'checked_recent',
      courier_custody: 'no_signed_custody_registry',
      serials: 'not_available',
    },
    actions: opposite.length ? ['transfer_draft'] : [],
    auto_transfer: false,
  }
}

/** From where the pieces are missing to where they turned up. */
function draftFromDifference(call: Call, audit: Audit, line: Line) {
  // Drafting a transfer reaches beyond the audit and so needs two inventory rights besides that of
  // the action.
  call.need('can_manage_inventory', 'edit_current_stock')
  expectStatus(audit, 'counting', 'pending_review')
  const body = call.read(
    z.object({ target_line_id: id, quantity: z.int().min(1), reason, acknowledge_draft: z.literal(true) }),
  )
  const target = lineOf(audit, body.target_line_id)
  if (target.option !== line.option) throw invalid('الموقع المقابل لصنف آخر.')
  // With -2 on this line and 2 on the target, the draft goes from here to there: the system still
  // has the pieces here, but they were found there. When this line has no shortage the direction
  // turns round.
  const [from, to] = differenceOf(line) < 0 ? [line, target] : [target, line]
  const wanted = { product_id: line.product.id, variant_name: line.option.name, quantity: body.quantity }
  const transfer = draftTransfer(call.company, audit.ledger, [from.location, to.location], [wanted], body.reason)
  note(call, audit, 'transfer_draft', line, { reason: body.reason, transfer_id: transfer.id })
  return { transfer_id: transfer.id, transfer_kind: audit.ledger }
}

/**
 * Shared by the actions on a whole audit. The valuation fields matter to posting and
 * `acknowledge_partial` to submitting; the defaults let the others omit both flags.
 */
const auditCommand = z.object({
  version: z.int(),
  reason: text,
  acknowledge_partial: z.boolean().default(false),
  reconcile_valuation: z.boolean().default(false),
  valuation_fingerprint: text,
  valuation_reason: text,
})

/**
 * Each case checks the status that it starts from and sets the next one. A refusal throws before
 * the version and the history change.
 */
function runOnAudit(call: Call, audit: Audit, action: Exclude<AuditAction, LineAction>) {
  const body = call.read(auditCommand)
  expectCurrent(body.version, audit.version)
  const at = timestamp(call.company.now())
  switch (action) {
    case 'pause':
      expectStatus(audit, 'counting')
      audit.status = 'paused'
      // Counts that had begun cannot be saved after resuming, offline ones included. They need new
      // tickets.
      audit.tickets.clear()
      break
    case 'resume':
      expectStatus(audit, 'paused')
      audit.status = 'counting'
      break
    case 'submit': {
      expectStatus(audit, 'counting')
      // Excluded lines do not make an audit partial; that is how an item is left out on purpose.
      const isPartial = [...audit.lines.values()].some((line) => line.counted === null && !line.excluded)
      if (isPartial && !body.acknowledge_partial) throw invalid('توجد أصناف لم تُجرد؛ أكد أن الجرد جزئي.')
      Object.assign(audit, { status: 'pending_review', submitted_at: at, review_note: body.reason })
      audit.tickets.clear()
      break
    }
    // Works until posting. Counts and reviews stay, so only the lines in doubt need counting
    // again.
    case 'reopen':
      expectStatus(audit, 'pending_review', 'approved')
      if (!body.reason) throw invalid('اكتب سبب إعادة فتح العد.')
      Object.assign(audit, { status: 'counting', review_note: body.reason, approved_by: null, approved_at: null })
      break
    case 'approve':
      expectStatus(audit, 'pending_review')
      expectSettled(call.company, audit)
      Object.assign(audit, { status: 'approved', approved_by: call.user.id, approved_at: at })
      break
    case 'post':
      // Throws if anything is unsettled, and the audit then remains approved. The status changes
      // afterwards, because from `posted` on `isOutdated` ignores the stock that the posting
      // itself has moved.
      expectStatus(audit, 'approved')
      post(call, audit, body)
      Object.assign(audit, { status: 'posted', posted_by: call.user.id, posted_at: at })
      break
    // `actionAsked` and `run` deal with these two earlier; they are listed so that the check for
    // forgotten actions below compiles.
    case 'create':
    case 'prepare_offline':
      throw invalid('إجراء الجرد غير معروف.')
    default:
      return action satisfies never
  }
  audit.version++
  note(call, audit, action, null, { reason: body.reason || body.valuation_reason })
  return { session_id: audit.id, version: audit.version }
}

/**
 * Runs at approval and again at posting, since stock can move between the two. Uncounted lines
 * pass, so a partial audit can go through.
 */
function expectSettled(company: Company, audit: Audit) {
  for (const line of audit.lines.values()) {
    if (isOutdated(company, audit, line)) throw conflict(`تغيّر مخزون ${line.product.name} بعد العد؛ أعد عده.`)
    // A difference needs a review as `loss` or `surplus`; having been looked at without an
    // explanation is not enough.
    if (differenceOf(line) && ['unreviewed', 'unexplained'].includes(line.resolution))
      throw conflict(`فرق ${line.product.name} غير مفسر؛ راجعه أو أعد العد.`)
  }
}

/** Only now does the stock change. */
function post(call: Call, audit: Audit, body: z.infer<typeof auditCommand>) {
  const { company } = call
  call.need('inventory.audit.system', 'edit_current_stock', 'finance.approve')
  // This check and the one on valuation come before the loop, so a refusal there leaves the stock
  // untouched.
  expectSettled(company, audit)
  const valuation = valuationOf(company, audit)
  // Agreeing to the correction means agreeing to the exact figures shown, which the fingerprint
  // proves. Without that agreement a single affected line stops the posting.
  if (body.reconcile_valuation) expectCurrent(body.valuation_fingerprint, valuation.fingerprint)
  else if (valuation.affected_lines) throw conflict('طبقات تكلفة بعض الأصناف تحتاج مطابقة قبل الترحيل.')
  for (const line of audit.lines.values()) {
    // The stock still equals the expected quantity at this point, so adding the difference lands
    // on the count: 10 expected and 8 counted give -2 and leave 8.
    const change = differenceOf(line)
    if (!change) continue
    const description = `تسوية جرد ${audit.title}`
    changeStock(company, {
      location: line.location,
      product: line.product,
      option: line.option,
      change,
      type: 'audit',
      description,
      user_id: call.user.id,
      document: { kind: 'audits', id: audit.id },
    })
    line.posted_delta = change
    // Later audits no longer ask for a correction of this option's cost layers.
    auditsOf(company).valued.add(line.option.id)
    // Only branch stock is revalued here; a warehouse audit changes quantities alone.
    if (audit.ledger === 'warehouse') continue
    // The value follows the sign of the change: two missing pieces at a cost of 5 take 10 off.
    revalueStock(company, change * costOf(line.product, line.option), {
      description,
      branch_id: line.location.branch_id,
      source: { type: 'inventory_audit', id: audit.id },
    })
  }
}
