import { z } from 'zod'
import { uuidSchema } from './ipc'

/** What a snapshot of the company's lists consists of, in the order of download. */
export const SNAPSHOT_DATASETS = [
  'products',
  'product-details',
  'purchases',
  'purchase-details',
  'purchase-products',
  'suppliers',
  'supplier-details',
  'supplier-products',
  'orders',
  'order-details',
  'order-lookups',
  'order-counts',
  'pos-products',
  'pos-bootstrap',
  'payment-accounts',
  'customers',
] as const
export type SnapshotDataset = (typeof SNAPSHOT_DATASETS)[number]

export const SNAPSHOT_PAGE_SIZE = 100
export const MAX_DATASET_RECORDS = 50_000

const datasetSchema = z.enum(SNAPSHOT_DATASETS)
const time = z.int().min(0)

/** What the server has prepared. Stored copies are compared by their JSON text: keep the field order. */
export const snapshotManifestSchema = z.object({
  success: z.literal(true),
  version: z.literal(1),
  id: uuidSchema,
  tenant_slug: z.string(),
  user_id: z.int(),
  branch_id: z.int().nullable(),
  branch_scope: z.enum(['branch', 'all', 'shared']),
  permissions: z.array(z.string()),
  started_at: time,
  /** The moment that the data reflects. */
  captured_at: time,
  /** When the server forgets this snapshot. */
  expires_at: time.min(1),
  datasets: z
    .array(
      z.object({
        name: datasetSchema,
        total: z.int().min(0).max(MAX_DATASET_RECORDS),
        page_size: z.literal(SNAPSHOT_PAGE_SIZE),
        /** What a list's reply holds beside its rows. */
        meta: z.record(z.string(), z.unknown()),
      }),
    )
    .max(SNAPSHOT_DATASETS.length)
    .refine((datasets) => new Set(datasets.map(({ name }) => name)).size === datasets.length, 'مجموعات التنزيل مكررة'),
})
export type SnapshotManifest = z.infer<typeof snapshotManifestSchema>

export const snapshotPageSchema = z.object({
  success: z.literal(true),
  id: uuidSchema,
  dataset: datasetSchema,
  cursor: z.int().min(0),
  next_cursor: z.int().min(1),
  rows_json: z.string().max(8 * 1024 * 1024),
  /** SHA-256 of `rows_json`. */
  digest: z.string().regex(/^[0-9a-f]{64}$/),
})

/** What a page's records must have; the answer holds no more than that. */
export const snapshotRowsSchema = z.array(z.object({ id: z.int() })).max(SNAPSHOT_PAGE_SIZE)
export type SnapshotRecord = { id: number; [field: string]: unknown }
