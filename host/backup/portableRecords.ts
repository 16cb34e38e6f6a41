import { z } from 'zod'
import { uuidSchema } from '../../shared/ipc'
import { posSaleSchema, supplierDraftSchema } from '../../shared/offline'
import { SNAPSHOT_DATASETS, snapshotManifestSchema, snapshotRowsSchema } from '../../shared/snapshot'
import { hrBundleSchema } from '../offline/hr/hrBundle'
import { hrOperationSchema } from '../offline/hr/hrOperations'
import { financeDraftSchema } from '../offline/queue/financeDrafts'
import { allocationSchema, partsSchema, requestSchema } from '../offline/queue/stockRecords'

/*
 * Who writes a backup is not known: what it holds must be what the device itself could have saved. Otherwise it could
 * have anything sent in the user's name, or leave a record behind that nothing can read.
 */

function fromJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
const json = (schema: z.ZodType) => z.string().refine((text) => schema.safeParse(fromJson(text)).success)

const text = z.string()
const note = text.nullable()
const count = z.int().min(0)
const flag = z.union([z.literal(0), z.literal(1)])
const scope = { scope: text }

/** By its `kind`; a supplier draft has none. Each carries the key under which the server will know it. */
const isOperation = ({ id, payload, invoice }: { id: string; payload: string; invoice: string | null }): boolean => {
  const saved = fromJson(payload)
  switch ((saved as { kind?: unknown } | null | undefined)?.kind) {
    case 'finance': {
      const draft = financeDraftSchema.safeParse(saved).data
      return (draft?.request.body as { idempotency_key?: string } | undefined)?.idempotency_key === id
    }
    case 'hr': {
      const isReceipt = invoice === null || z.record(z.string(), z.unknown()).safeParse(fromJson(invoice)).success
      return isReceipt && hrOperationSchema.safeParse(saved).data?.command.id === id
    }
    case 'pos':
      return uuidSchema.safeParse(id).success && posSaleSchema.safeParse(saved).success
    default:
      return uuidSchema.safeParse(id).success && supplierDraftSchema.safeParse(saved).success
  }
}

/** The journals keep their commands under scopes of their own, which no backup takes along. */
const none = z.never()

/** What a row of each table must be. */
export const portableRows: Record<string, z.ZodType> = {
  responses: z.object({
    ...scope,
    key: json(z.tuple([text, z.array(z.tuple([text, z.unknown()]))])),
    body: json(z.json().refine((reply) => !Array.isArray(reply) || !reply.includes(null))),
    saved: count,
  }),
  operations: z
    .object({
      ...scope,
      id: text,
      payload: text,
      label: text,
      total: z.int(),
      created: count,
      status: z.enum(['pending', 'syncing', 'done', 'conflict', 'cancelled']),
      error: note,
      invoice: note,
    })
    .refine(isOperation),
  snapshots: z.object({
    ...scope,
    id: text,
    manifest: json(snapshotManifestSchema).nullable(),
    state: z.enum(['staging', 'active']),
    error: note,
    stale: flag,
  }),
  snapshot_records: z.object({
    ...scope,
    generation: text,
    dataset: z.enum(SNAPSHOT_DATASETS),
    position: count,
    record_id: z.int(),
    body: json(z.union([snapshotRowsSchema, z.object({ id: z.int() })])),
  }),
  stock_requests: z
    .object({
      ...scope,
      id: uuidSchema,
      kind: z.enum(['reserve', 'return']),
      payload: json(requestSchema),
      state: z.enum(['pending', 'done', 'failed']),
      error: note,
    })
    .refine(({ id, payload }) => (fromJson(payload) as { id: string }).id === id),
  device_stock: allocationSchema.extend({ ...scope, frozen: flag }),
  hr_snapshots: z.object({ ...scope, body: json(hrBundleSchema), saved: count, stale: flag }),
  customer_commands: none,
  audit_records: none,
  audit_sessions: none,
  audit_commands: none,
  audit_local_history: none,
  operation_reservations: z.object({ operation_id: text, parts: json(partsSchema), receipt: text.min(1) }),
}
