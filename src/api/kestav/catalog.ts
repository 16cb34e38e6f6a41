import { z } from 'zod'
import type { FormFile } from '../../../shared/ipc'
import { submitApiForm } from '../request'
import { get, post } from './calls'
import { freeRecord, successEnvelope, successRows } from './schemas'

const CATALOG_STATUSES = ['pending', 'gathering', 'matched', 'needs_review', 'verified', 'published', 'failed'] as const
/** How far an entry's data can be trusted. */
export type CatalogStatus = (typeof CATALOG_STATUSES)[number]
export const CATALOG_STATUS_LABELS: Record<CatalogStatus, string> = {
  pending: 'بانتظار البيانات',
  gathering: 'جمع البيانات',
  matched: 'مطابق',
  needs_review: 'يحتاج مراجعة',
  verified: 'موثّق',
  published: 'منشور',
  failed: 'فشل',
}

const catalogEntry = z.object({
  id: z.int(),
  canonical_name: z.string(),
  brand: z.string(),
  model_number: z.string(),
  regional_version: z.string(),
  category: z.string(),
  description: z.string(),
  /** Specification → value. */
  attributes: z.record(z.string(), z.string()),
  verification_status: z.enum(CATALOG_STATUSES),
  /** Where each field's value came from, and how sure that is in percent. */
  field_sources: z.record(z.string(), z.object({ source: z.string(), confidence: z.number() })).default({}),
  barcodes: z.array(z.string()),
  media: z.array(
    z.object({ id: z.int(), url: z.string(), role: z.string(), rights: z.string(), verified: z.boolean() }),
  ),
  /** The entry in the online store. */
  listing: z
    .object({
      is_published: z.boolean(),
      fulfillment_policy: z.string(),
      inventory_product_id: z.int().nullable(),
      is_featured: z.boolean(),
    })
    .nullable(),
})
export type CatalogEntry = z.infer<typeof catalogEntry>
const entryReply = successEnvelope({ entry: catalogEntry })

const catalogSettings = successEnvelope({
  /** The company uses the catalogue. */
  catalog_layer: z.boolean(),
  pos_catalog_search: z.boolean(),
})
type CatalogSettings = z.infer<typeof catalogSettings>

const catalogPage = successEnvelope({ rows: z.array(catalogEntry), total: z.int(), page: z.int() })

const catalogImportRow = z.object({
  id: z.int(),
  row_no: z.int(),
  status: z.enum(['new', 'matched', 'linked', 'duplicate', 'needs_review', 'invalid']),
  /** The row's columns. */
  data: freeRecord,
  issues: z.array(z.string()),
  match_entry_id: z.int().nullable(),
  match_product_id: z.int().nullable(),
  applied_entry_id: z.int().nullable(),
})

const catalogImportBatch = z.object({
  id: z.int(),
  filename: z.string(),
  status: z.string(),
  /** Row status → rows. */
  counts: z.record(z.string(), z.number()),
  rows: z.array(catalogImportRow),
})
export type CatalogImportBatch = z.infer<typeof catalogImportBatch>

const catalogImportResult = successEnvelope({
  result: z.object({ created: z.int(), updated: z.int(), linked: z.int(), skipped: z.int() }),
})

const catalogLookupResult = successEnvelope({
  query: z.string(),
  catalog: z.array(catalogEntry),
  /** A product in stock that fits. */
  inventory: z.object({ id: z.int(), name: z.string(), sku: z.string(), barcode: z.string() }).nullable(),
  /** What outside sources know. */
  candidates: z.array(freeRecord),
})
export type CatalogLookupResult = z.infer<typeof catalogLookupResult>

const availabilityRequest = z.object({
  id: z.int(),
  product: z.string(),
  catalog_product_id: z.int(),
  customer_name: z.string(),
  phone: z.string(),
  city: z.string(),
  note: z.string(),
  status: z.string(),
  created_at: z.string(),
})

export type CatalogEntryFields = Pick<
  CatalogEntry,
  | 'canonical_name'
  | 'brand'
  | 'model_number'
  | 'regional_version'
  | 'category'
  | 'description'
  | 'barcodes'
  | 'attributes'
  | 'verification_status'
>
export type CatalogMediaAction = 'verify' | 'unverify' | 'remove'
type Upload = Omit<FormFile, 'field'>

const BASE = '/api/v1/desktop/catalog'

export const catalog = {
  settings: () => get(`${BASE}/settings`, catalogSettings),

  saveSettings: (changed: Partial<Omit<CatalogSettings, 'success'>>) =>
    post(`${BASE}/settings`, catalogSettings, changed),

  list: (search: string, page = 1) => get(`${BASE}/entries`, catalogPage, { q: search, page }),

  get: (id: number) => get(`${BASE}/entries/${id}`, entryReply),

  save: (id: number | null | undefined, fields: CatalogEntryFields) =>
    post(id ? `${BASE}/entries/${id}` : `${BASE}/entries`, entryReply, fields),

  listing: (id: number, listing: { publish: boolean; policy: string }) =>
    post(`${BASE}/entries/${id}/listing`, entryReply, listing),

  /** Makes a product of the entry, with nothing in stock. */
  activate: (id: number, salePrice: number, isShownAtPos: boolean) =>
    post(`${BASE}/entries/${id}/activate`, successEnvelope({ product_id: z.int() }), {
      sale_price: salePrice,
      pos_visible: isShownAtPos,
    }),

  lookup: (text: string) => get(`${BASE}/lookup`, catalogLookupResult, { q: text }),

  importFile: (file: Upload) =>
    submitApiForm(
      { path: `${BASE}/imports`, fields: [], file: { ...file, field: 'file' }, timeoutMs: 60_000 },
      successEnvelope({ batch: catalogImportBatch }),
    ),

  applyImport: (batchId: number, includeReview: boolean) =>
    post(
      `${BASE}/imports/${batchId}/apply`,
      catalogImportResult,
      { include_review: includeReview },
      { timeoutMs: 60_000 },
    ),

  uploadImage: (id: number, file: Upload, role = '') =>
    submitApiForm(
      {
        path: `${BASE}/entries/${id}/media`,
        fields: [
          ['role', role],
          ['rights', 'own_photo'],
        ],
        file: { ...file, field: 'file' },
      },
      entryReply,
    ),

  mediaAction: (id: number, imageId: number, action: CatalogMediaAction) =>
    post(`${BASE}/entries/${id}/media/${imageId}/${action}`, entryReply, {}),

  requests: () => get(`${BASE}/requests`, successRows(availabilityRequest)),
}
