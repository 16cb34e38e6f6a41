/*
 * Reads stock, transfers, write-offs and warehouse movements, and sends the commands that change
 * them. Reads run through `stockRead`, which checks the success envelope and hands over only its
 * data; commands run through `stockOperationCommand` with an operation id and a reason in the
 * body. Several commands also return a revision or version taken from an earlier read, so the
 * record must be read before it is changed. Printing and the list of kept commands go through the
 * desktop bridge instead.
 */
import { z } from 'zod'
import type { RecoveryCommandList } from '../../../shared/recovery'
import { desktopBridge } from '../bridge'
import type { ApiRequest } from '../request'
import { resendStockCommand, stockOperationCommand } from '../stockCommands'
import { get } from './calls'
import { countInt, exactAmount, itemsPage, positiveInt, unwrapSuccessData } from './schemas'

/** Whose stock: the company's branches or its wholesale warehouses. */
const ledgerKind = z.enum(['branch', 'warehouse'])
export type StockLedger = z.infer<typeof ledgerKind>

/**
 * A location has a branch even when it is a warehouse, so `branch_id` is required, while
 * `warehouse_id` may be null.
 */
const stockLocation = z.object({
  key: z.string(),
  branch_id: positiveInt,
  warehouse_id: positiveInt.nullable(),
  name: z.string(),
  branch_name: z.string(),
})

/**
 * An absent `storage_available` stays undefined; it does not become false.
 */
const stockOperationsMeta = z.object({
  kind: ledgerKind,
  /** The ledgers that the user may open. */
  kinds: z.array(ledgerKind),
  locations: z.array(stockLocation),
  /** For a new warehouse. */
  branches: z.array(stockLocation),
  today: z.string(),
  can_create_transfer: z.boolean(),
  can_send: z.boolean(),
  can_receive: z.boolean(),
  can_writeoff: z.boolean(),
  can_edit_rules: z.boolean(),
  can_manage_locations: z.boolean(),
  show_cost: z.boolean(),
  storage_available: z.boolean().optional(),
})
export type StockOperationsMeta = z.infer<typeof stockOperationsMeta>

/** One product option at one location. */
const stockRow = z.object({
  id: z.int(),
  product_id: positiveInt,
  variant_id: positiveInt.nullable(),
  name: z.string(),
  sku: z.string(),
  barcode: z.string(),
  image_url: z.string(),
  variant_name: z.string(),
  unit: z.string(),
  unit_cost: exactAmount.optional(),
  location_key: z.string(),
  location_name: z.string(),
  quantity: countInt,
  available: countInt,
  reserved: countInt,
  in_transit: countInt,
  /** The reorder rule; its version is sent back when it is changed. */
  minimum: countInt,
  target: countInt,
  rule_version: countInt,
  suggested: countInt,
  /** Sent back with a write-off. */
  revision: z.string(),
  valuation_ready: z.boolean(),
})
export type StockRow = z.infer<typeof stockRow>

/**
 * The stats are plain numbers, so a fraction or a negative passes here, whereas the quantities of
 * each row must be whole and at least 0.
 */
const stockListPage = itemsPage(stockRow).extend({
  stats: z.object({ items: z.number(), quantity: z.number(), reserved: z.number(), reorder: z.number() }),
})

/**
 * `cost` can be a number, a string of digits or null. Adding to it without converting would join
 * text once the amount comes as a string.
 */
const writeoffValuation = z.object({
  cost: exactAmount.nullable(),
  quantity: z.number(),
  available: z.number(),
  stock_revision: z.string(),
  eligible: z.boolean(),
  blocked_reason: z.string(),
})

/**
 * An unknown status in one transfer fails the whole page it is on, because the items are parsed
 * together.
 */
const stockTransfer = z.object({
  id: positiveInt,
  ledger_kind: ledgerKind,
  number: z.string(),
  from_location: z.string(),
  to_location: z.string(),
  from_name: z.string(),
  to_name: z.string(),
  status: z.enum(['draft', 'approved', 'sent', 'partially_received', 'received', 'rejected', 'cancelled']),
  quantity: countInt,
  note: z.string(),
  created_at: z.string().nullable(),
  revision: z.string(),
})
export type StockTransfer = z.infer<typeof stockTransfer>

/** In the order in which a transfer offers them. */
export const TRANSFER_PHASES = ['approve', 'send', 'receive', 'receive_partial', 'resolve', 'reject', 'cancel'] as const
/**
 * Each word is also the last segment of the path that `transferPhase` calls, so renaming one
 * changes the request.
 */
export type TransferPhase = (typeof TRANSFER_PHASES)[number]

/**
 * The first three permissions must be in the reply; the other five may be absent and are then
 * undefined. The same goes for a line's `sent` and `residual`, where undefined means that the
 * reply gave no figure, not 0.
 */
const stockTransferDetail = stockTransfer.extend({
  can_send: z.boolean(),
  can_receive: z.boolean(),
  can_cancel: z.boolean(),
  approval_required: z.boolean().optional(),
  can_approve: z.boolean().optional(),
  can_reject: z.boolean().optional(),
  can_receive_partial: z.boolean().optional(),
  can_resolve: z.boolean().optional(),
  lines: z.array(
    z.object({
      id: positiveInt,
      product_id: positiveInt,
      name: z.string(),
      variant_name: z.string(),
      quantity: positiveInt,
      received: countInt,
      sent: countInt.optional(),
      /** Still on the way. */
      residual: countInt.optional(),
      cost: exactAmount.nullable(),
    }),
  ),
})
export type StockTransferDetail = z.infer<typeof stockTransferDetail>

/**
 * The quantity is at least 1, and the stock before and after cannot be negative. 'reversed' and
 * 'reversal' are different statuses, and `reversal_of_id` links the second kind of voucher to the
 * one it takes back.
 */
const stockWriteoff = z.object({
  id: positiveInt,
  number: z.string(),
  ledger_kind: ledgerKind,
  location_key: z.string(),
  location_name: z.string(),
  product_id: positiveInt,
  product_name: z.string(),
  variant_name: z.string(),
  quantity: positiveInt,
  cost: exactAmount.nullable(),
  reason: z.string(),
  business_date: z.string(),
  before_quantity: countInt,
  after_quantity: countInt,
  /** Set on the voucher that takes another one back. */
  reversal_of_id: positiveInt.nullable(),
  status: z.enum(['posted', 'reversed', 'reversal']),
  revision: z.string(),
})
export type StockWriteoff = z.infer<typeof stockWriteoff>

/**
 * `quantity`, `before` and `after` may be negative here, unlike the counts of a stock row.
 * `document` tells which kind of record `document_id` belongs to, in the same two words that
 * `print` takes; both may be null.
 */
const warehouseMovement = z.object({
  id: positiveInt,
  product_id: positiveInt,
  product_name: z.string(),
  quantity: z.int(),
  before: z.int().nullable(),
  after: z.int().nullable(),
  operation: z.string(),
  created_at: z.string(),
  note: z.string(),
  document: z.enum(['transfers', 'writeoffs']).nullable(),
  document_id: positiveInt.nullable(),
  cost: exactAmount.nullable(),
})
export type WarehouseMovement = z.infer<typeof warehouseMovement>

/** `operation_id` is made when the form opens and kept for every retry. */
type Command<Fields> = { operation_id: string; reason: string } & Fields
/**
 * A line names its product option by `product_id` and `variant_name`, not by the `variant_id` of a
 * stock row. Write-offs and reorder rules do the same.
 */
type StockTransferRequest = Command<{
  from_location: string
  to_location: string
  lines: { product_id: number; variant_name: string; quantity: number }[]
}>
/**
 * A request holds either received quantities or actions, never a mix: `{line_id: 3, received: 6}`
 * in one list, `{line_id: 3, action: 'loss'}` in the other. The type does not tie either form to a
 * phase, so the caller has to match them.
 */
export type TransferPhaseRequest = Command<{
  revision: string
  /** What arrived of each line, or what becomes of a line's rest. */
  lines?: { line_id: number; received: number }[] | { line_id: number; action: 'late' | 'return' | 'loss' }[]
}>
type WriteoffRequest = Command<{
  location_key: string
  product_id: number
  variant_name: string
  quantity: number
  stock_revision: string
  business_date: string
}>
type WriteoffReversalRequest = Command<{ location_key: string; revision: string; business_date: string }>
/**
 * `rule_version` is the one read with the stock row.
 */
type ReorderRuleRequest = Command<{
  location_key: string
  product_id: number
  variant_name: string
  minimum: number
  target: number
  rule_version: number
}>
export type WarehouseRequest = Command<{
  name: string
  code: string
  branch_id: number
  warehouse_kind: 'main' | 'damaged' | 'returns'
}>

/**
 * `subPath` must begin with a slash, as it is appended directly. Wrapping the schema makes a reply
 * without `success: true` fail, and the caller gets the record without its envelope. All reads
 * here share the 30-second limit.
 */
const stockRead = <Data>(subPath: string, data: z.ZodType<Data>, query?: ApiRequest['query']): Promise<Data> =>
  get(`/api/v1/desktop/stock-operations${subPath}`, unwrapSuccessData(data), query, { timeoutMs: 30_000 })

export const stockOperations = {
  meta: (ledger: StockLedger) => stockRead('/meta', stockOperationsMeta, { kind: ledger }),

  item: (ledger: StockLedger, location: string, productId: number, variantName: string) =>
    stockRead('/item', stockRow, { kind: ledger, location, product_id: productId, variant_name: variantName }),

  valuation: (ledger: StockLedger, location: string, productId: number, variantName: string, quantity: number) =>
    stockRead('/valuation', writeoffValuation, {
      kind: ledger,
      location,
      product_id: productId,
      variant_name: variantName,
      quantity,
    }),

  // For example, stocks('branch', '', 'tea', 2) asks for q 'tea', page 2, page size 25 and reorder
  // '0'; the flag is sent as text.
  stocks: (ledger: StockLedger, location: string, search: string, page = 1, pageSize = 25, reorderOnly = false) =>
    stockRead('/stocks', stockListPage, {
      kind: ledger,
      location,
      q: search,
      page,
      page_size: pageSize,
      reorder: reorderOnly ? '1' : '0',
    }),

  /** An empty status or location means all. */
  transfers: (ledger: StockLedger, search: string, status: string, page = 1, pageSize = 25, location = '') =>
    stockRead('/transfers', itemsPage(stockTransfer), {
      kind: ledger,
      q: search,
      status,
      page,
      page_size: pageSize,
      location,
    }),

  // The ledger is part of the path here, while the lists send it as `kind`.
  transfer: (ledger: StockLedger, id: number) => stockRead(`/${ledger}/transfers/${id}`, stockTransferDetail),

  // The path is fixed to the warehouse ledger, so there is no ledger parameter. `||` also turns a
  // product id of 0 into undefined, which loses nothing because product ids start at 1.
  movements: (location: string, productId?: number, page = 1, pageSize = 25) =>
    stockRead('/warehouse/movements', itemsPage(warehouseMovement), {
      location,
      page,
      page_size: pageSize,
      product_id: productId || undefined,
    }),

  writeoffs: (ledger: StockLedger, location: string, search: string, page = 1, pageSize = 25) =>
    stockRead('/writeoffs', itemsPage(stockWriteoff), { kind: ledger, location, q: search, page, page_size: pageSize }),

  writeoff: (id: number) => stockRead(`/writeoffs/${id}`, stockWriteoff),

  createTransfer: (ledger: StockLedger, body: StockTransferRequest) =>
    stockOperationCommand(`/${ledger}/transfers`, body),
  // Phase 'send' of warehouse transfer 12 goes to `/warehouse/transfers/12/send`.
  transferPhase: (ledger: StockLedger, id: number, phase: TransferPhase, body: TransferPhaseRequest) =>
    stockOperationCommand(`/${ledger}/transfers/${id}/${phase}`, body),
  createWriteoff: (ledger: StockLedger, body: WriteoffRequest) => stockOperationCommand(`/${ledger}/writeoffs`, body),
  // Unlike `createWriteoff`, the path has no ledger; the voucher id is there and the location is
  // in the body.
  reverseWriteoff: (id: number, body: WriteoffReversalRequest) =>
    stockOperationCommand(`/writeoffs/${id}/reverse`, body),
  rule: (ledger: StockLedger, body: ReorderRuleRequest) => stockOperationCommand(`/${ledger}/rules`, body),
  createWarehouse: (body: WarehouseRequest) => stockOperationCommand('/warehouse/locations', body),

  // Only identifiers cross the bridge, not the contents of the document.
  print: (ledger: StockLedger, document: 'transfers' | 'writeoffs', id: number) =>
    desktopBridge().print.open({ kind: 'stock_document', ledger, document, id }),

  /** The commands that the host keeps, storage commands among them. */
  async pending(): Promise<RecoveryCommandList> {
    // A host without `stockRecovery` yields an empty, unavailable list with a message, so callers
    // deal with one shape. Because the method is async, an error thrown by the bridge reaches them
    // as a rejected promise.
    const recovery = desktopBridge().stockRecovery
    return recovery ? recovery.list() : { available: false, items: [], error: 'أعد تشغيل نسخة KESTAV المحدثة' }
  },

  /** Re-sends a kept command unchanged. */
  retry: resendStockCommand,
}
