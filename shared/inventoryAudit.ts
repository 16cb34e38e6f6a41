import { z } from 'zod'
import { uuidSchema } from './ipc'
import type { Session } from './session'

/* The inventory audit's records, as the server sends them and as the host answers them from its own copies. */

const auditLocationSchema = z.object({
  /** Identifies the location within the audit. */
  key: z.string(),
  name: z.string(),
  branch_name: z.string(),
  branch_id: z.int(),
  warehouse_id: z.number().nullable(),
})

const auditValuationSchema = z.object({
  method: z.literal('fifo_on_hand_basis_v1'),
  fingerprint: z.string().regex(/^[0-9a-f]{64}$/),
  affected_lines: z.int().min(0),
  removed_units: z.int().min(0),
  added_units: z.int().min(0),
  note: z.string(),
  items: z.array(
    z.object({
      line_id: z.int(),
      location_key: z.string(),
      product_name: z.string(),
      variant_name: z.string(),
      system_quantity: z.number(),
      counted_quantity: z.number(),
      layer_quantity_before: z.number(),
      layer_value_before: z.number(),
      layer_value_after: z.number(),
      removed_quantity: z.number(),
      removed_value: z.number(),
      added_quantity: z.number(),
      added_value: z.number(),
    }),
  ),
})
export type AuditValuation = z.infer<typeof auditValuationSchema>

const AUDIT_STATUSES = ['counting', 'paused', 'pending_review', 'approved', 'posted'] as const
export type AuditStatus = (typeof AUDIT_STATUSES)[number]

export const auditSessionSchema = z.object({
  id: z.int(),
  number: z.string(),
  title: z.string(),
  ledger_kind: z.enum(['branch', 'warehouse']),
  locations: z.array(auditLocationSchema),
  status: z.enum(AUDIT_STATUSES),
  version: z.int(),
  created_by: z.int(),
  created_by_name: z.string(),
  created_at: z.string(),
  submitted_at: z.string().nullable(),
  approved_by: z.number().nullable(),
  approved_at: z.string().nullable(),
  posted_by: z.number().nullable(),
  posted_at: z.string().nullable(),
  review_note: z.string(),
  valuation_review: auditValuationSchema.optional(),
  stats: z.object({
    planned: z.number(),
    counted: z.number(),
    uncounted: z.number(),
    excluded: z.number(),
    /** The rest depends on system quantities, which not everybody may see. */
    unreviewed: z.number().optional(),
    matched: z.number().optional(),
    shortage: z.number().optional(),
    surplus: z.number().optional(),
    shortage_units: z.number().optional(),
    surplus_units: z.number().optional(),
    net_units: z.number().optional(),
  }),
})
export type AuditSession = z.infer<typeof auditSessionSchema>

const AUDIT_LINE_STATUSES = ['uncounted', 'counted', 'excluded', 'conflict', 'matched', 'shortage', 'surplus'] as const
export type AuditLineStatus = (typeof AUDIT_LINE_STATUSES)[number]

export const auditLineSchema = z.object({
  id: z.int(),
  location_key: z.string(),
  branch_id: z.int(),
  warehouse_id: z.number().nullable(),
  product: z.object({
    id: z.int(),
    name: z.string(),
    sku: z.string(),
    barcode: z.string(),
    current_barcode: z.string().optional(),
    current_sku: z.string().optional(),
    image_url: z.string(),
    model: z.string(),
    variant_id: z.int(),
    variant_name: z.string(),
    unit: z.string(),
    unit_cost: z.number().optional(),
  }),
  /** Commands and count tickets carry it. */
  version: z.int(),
  /** Null: not counted. */
  counted_quantity: z.number().nullable(),
  expected_quantity: z.number().nullable(),
  baseline_quantity: z.number().nullable(),
  current_quantity: z.number().nullable(),
  difference: z.number().nullable(),
  status: z.enum(AUDIT_LINE_STATUSES),
  conflict: z.boolean(),
  counted_at: z.string().nullable(),
  counted_by: z.number().nullable(),
  notes: z.string(),
  excluded: z.boolean(),
  /** "unreviewed" until the difference is reviewed. */
  resolution: z.string(),
  resolution_note: z.string(),
  reviewed_by: z.number().nullable(),
  reviewed_at: z.string().nullable(),
  posted_delta: z.number().nullable(),
  posted_cost: z.number().nullable(),
  movement_id: z.number().nullable(),
  journal_entry_id: z.number().nullable(),
  count_open: z.boolean().optional(),
  count_open_by: z.number().nullish(),
})
export type AuditLine = z.infer<typeof auditLineSchema>

const pageNumbers = { page: z.number(), page_size: z.number(), total: z.number() }

export const linePageSchema = z.object({
  items: z.array(auditLineSchema),
  ...pageNumbers,
  total_pages: z.number(),
})
export type AuditLinePage = z.infer<typeof linePageSchema>

export const auditSessionPageSchema = z.object({
  items: z.array(auditSessionSchema),
  ...pageNumbers,
  total_pages: z.number(),
})

export const auditMetaSchema = z.object({
  locations: z.object({ branch: z.array(auditLocationSchema), warehouse: z.array(auditLocationSchema) }),
  /** What the audit screens ask the session for. */
  permissions: z.array(z.string()),
  capabilities: z.record(z.string(), z.boolean()),
})
export type AuditMeta = z.infer<typeof auditMetaSchema>

/** A document that speaks for a difference. */
const referenceSchema = z.object({
  kind: z.string().optional(),
  id: z.number().optional(),
  number: z.string().optional(),
  line_id: z.number().optional(),
  location_key: z.string().optional(),
  quantity: z.number().optional(),
  status: z.string().optional(),
  payment_status: z.string().nullish(),
  agent_name: z.string().optional(),
  stock_applied: z.boolean().optional(),
  outgoing_movements: z.number().optional(),
  incoming_movements: z.number().optional(),
  from_location: z.string().optional(),
  to_location: z.string().optional(),
})
export type AuditReference = z.infer<typeof referenceSchema>

const investigationSchema = z.object({
  classification: z.enum(['conflict', 'possible', 'unexplained', 'matched']),
  message: z.string(),
  difference: z.number(),
  system_quantity: z.number(),
  counted_quantity: z.number(),
  current_quantity: z.number(),
  comparisons: z.array(
    z.object({
      line_id: z.number(),
      location_key: z.string(),
      system_quantity: z.number(),
      counted_quantity: z.number().nullable(),
      difference: z.number().nullable(),
      observed: z.boolean(),
      conflict: z.boolean(),
    }),
  ),
  evidence: z.array(
    z.object({
      kind: z.string(),
      classification: z.string(),
      message: z.string(),
      references: z.array(referenceSchema),
    }),
  ),
  company_comparison: z.object({
    scope: z.literal('session'),
    complete: z.boolean(),
    system_total: z.number().nullable(),
    counted_total: z.number().nullable(),
    net_difference: z.number().nullable(),
    note: z.string(),
  }),
  coverage: z.record(z.string(), z.string()),
  actions: z.array(z.string()),
  /** A difference is never moved between locations by itself. */
  auto_transfer: z.literal(false),
})
export type AuditInvestigation = z.infer<typeof investigationSchema>

export const auditLineDetailsSchema = z.object({
  line: auditLineSchema,
  investigation: investigationSchema.nullish(),
  investigation_stale: z.boolean().optional(),
})
export type AuditLineDetails = z.infer<typeof auditLineDetailsSchema>

export const historySchema = z.object({
  items: z.array(
    z.object({
      id: z.number(),
      line_id: z.number().nullable(),
      action: z.string(),
      actor_id: z.number(),
      actor_name: z.string(),
      created_at: z.string(),
      detail: z.record(z.string(), z.unknown()),
    }),
  ),
  ...pageNumbers,
})
export type AuditHistoryPage = z.infer<typeof historySchema>

export const movementSchema = z.object({
  items: z.array(
    z.object({
      id: z.number(),
      kind: z.string(),
      quantity: z.number(),
      before: z.number().nullable(),
      after: z.number().nullable(),
      created_at: z.string(),
      actor_id: z.number().nullable(),
      reason: z.string().nullable(),
      source_type: z.string().nullable(),
      source_id: z.number().nullable(),
      unit_cost: z.number().nullish(),
      total_cost: z.number().optional(),
    }),
  ),
  /** Asks for the next page; null after the last. */
  next_before_id: z.number().nullable(),
})

type ActionRule = {
  /** Continues "inventory.audit." to the permission. */
  permission: 'count' | 'review' | 'investigate' | 'approve' | 'post'
  /** What the receipt must hold besides the session's id. */
  receipt: readonly ('line_id' | 'version' | 'ticket' | 'started_at' | 'transfer_id' | 'transfer_kind')[]
}
/** Every command on an audit. */
export const auditActions = {
  create: { permission: 'count', receipt: [] },
  begin_count: { permission: 'count', receipt: ['line_id', 'version', 'ticket', 'started_at'] },
  save_count: { permission: 'count', receipt: ['line_id', 'version'] },
  save_offline_count: { permission: 'count', receipt: ['line_id', 'version'] },
  cancel_count: { permission: 'count', receipt: ['line_id', 'version'] },
  prepare_offline: { permission: 'count', receipt: [] },
  submit: { permission: 'count', receipt: ['version'] },
  pause: { permission: 'count', receipt: ['version'] },
  resume: { permission: 'count', receipt: ['version'] },
  reopen: { permission: 'review', receipt: ['version'] },
  review_line: { permission: 'review', receipt: ['line_id'] },
  exclude: { permission: 'review', receipt: ['line_id'] },
  release_ticket: { permission: 'review', receipt: [] },
  transfer_draft: { permission: 'review', receipt: ['line_id', 'transfer_id', 'transfer_kind'] },
  approve: { permission: 'approve', receipt: ['version'] },
  post: { permission: 'post', receipt: ['version'] },
  investigate: { permission: 'investigate', receipt: ['line_id'] },
} satisfies Record<string, ActionRule>
export type AuditAction = keyof typeof auditActions
export const isAuditAction = (action: string): action is AuditAction => Object.hasOwn(auditActions, action)

/** Whether the user may do this in an audit; without an action, whether audits are open to the user at all. */
export function auditAllowed({ permissions }: Session, action?: AuditAction): boolean {
  if (!permissions.includes('inventory.audit.view')) return false
  return !action || permissions.includes(`inventory.audit.${auditActions[action].permission}`)
}

/** What the server answers to a command. */
export const commandSchema = z.object({
  session_id: z.int(),
  line_id: z.int().optional(),
  version: z.int().optional(),
  ticket: z.string().optional(),
  started_at: z.string().optional(),
  expected_quantity: z.number().optional(),
  concurrent_counts: z.number().optional(),
  /** Kept on this device until it can be sent. */
  queued: z.boolean().optional(),
  transfer_id: z.number().optional(),
  transfer_kind: z.enum(['branch', 'warehouse']).optional(),
})
export type AuditReceipt = z.infer<typeof commandSchema>

/** The receipt of one action, complete: without it the command does not count as confirmed. */
export const auditReceiptSchema = (action: AuditAction) =>
  commandSchema.refine(
    (receipt) =>
      receipt.session_id > 0 &&
      auditActions[action].receipt.every((field) => {
        const value = receipt[field]
        if (field === 'ticket') return uuidSchema.safeParse(value).success
        return typeof value === 'number' ? value > 0 : Boolean(value)
      }),
    'incomplete inventory audit receipt',
  )

/** Lines made ready to be counted without the server. */
export const preparedAuditSchema = commandSchema.extend({
  snapshot: auditSessionSchema,
  snapshot_permissions: z.array(z.string()),
  records: z.array(
    z.object({
      line: auditLineSchema,
      ticket: uuidSchema,
      version: z.int().min(1),
      issued_at: z.iso.datetime({ offset: true }),
      expected_quantity: z.number().optional(),
    }),
  ),
})
export type PreparedAudit = z.infer<typeof preparedAuditSchema>

/** The host's journal of audit commands. */
export const auditLocalSchema = z.object({
  available: z.boolean(),
  offline: z.boolean(),
  prepared_records: z.number(),
  items: z.array(
    z.object({
      key: uuidSchema,
      session_id: z.number().nullable(),
      line_id: z.number().nullable(),
      action: z.string(),
      created: z.number(),
      state: z.enum(['pending', 'uncertain', 'confirmed', 'conflict']),
      error: z.string().nullable(),
      /** The server refused the last re-send: it holds up nothing, and a new command may take its place. */
      refused: z.literal(true).optional(),
    }),
  ),
})
export type AuditLocalStatus = z.infer<typeof auditLocalSchema>

/** What the page may ask of that journal. */
export const auditLocalAction = z.discriminatedUnion('operation', [
  z.strictObject({ operation: z.literal('retry'), key: uuidSchema }),
  z.strictObject({ operation: z.literal('discard'), key: uuidSchema, reason: z.string().trim().min(1).max(2_000) }),
  z.strictObject({ operation: z.literal('ack'), key: uuidSchema, path: z.string(), scope: z.string() }),
])
