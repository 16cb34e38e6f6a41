import { z } from 'zod'
import type { FormFile } from '../../../shared/ipc'
import { apiRequest, submitApiForm } from '../request'
import { successEnvelope } from './schemas'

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
export type CatalogSettings = z.infer<typeof catalogSettings>

const catalogPage = successEnvelope({ rows: z.array(catalogEntry), total: z.int(), page: z.int() })
export type CatalogPage = z.infer<typeof catalogPage>

const anything = z.record(z.string(), z.unknown())

const catalogImportRow = z.object({
  id: z.int(),
  row_no: z.int(),
  status: z.enum(['new', 'matched', 'linked', 'duplicate', 'needs_review', 'invalid']),
  /** The row's columns. */
  data: anything,
  issues: z.array(z.string()),
  match_entry_id: z.int().nullable(),
  match_product_id: z.int().nullable(),
  applied_entry_id: z.int().nullable(),
})
export type CatalogImportRow = z.infer<typeof catalogImportRow>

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
  candidates: z.array(anything),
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
/** A customer asks to be told when something can be had. */
export type AvailabilityRequest = z.infer<typeof availabilityRequest>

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
  settings: () => apiRequest({ method: 'GET', path: `${BASE}/settings` }, catalogSettings),

  saveSettings: (changed: Partial<Omit<CatalogSettings, 'success'>>) =>
    apiRequest({ method: 'POST', path: `${BASE}/settings`, body: { ...changed } }, catalogSettings),

  list: (search: string, page = 1) =>
    apiRequest({ method: 'GET', path: `${BASE}/entries`, query: { q: search, page } }, catalogPage),

  get: (id: number) => apiRequest({ method: 'GET', path: `${BASE}/entries/${id}` }, entryReply),

  save: (id: number | null | undefined, fields: CatalogEntryFields) =>
    apiRequest(
      { method: 'POST', path: id ? `${BASE}/entries/${id}` : `${BASE}/entries`, body: { ...fields } },
      entryReply,
    ),

  listing: (id: number, listing: { publish: boolean; policy: string }) =>
    apiRequest({ method: 'POST', path: `${BASE}/entries/${id}/listing`, body: { ...listing } }, entryReply),

  /** Makes a product of the entry, with nothing in stock. */
  activate: (id: number, salePrice: number, isShownAtPos: boolean) =>
    apiRequest(
      {
        method: 'POST',
        path: `${BASE}/entries/${id}/activate`,
        body: { sale_price: salePrice, pos_visible: isShownAtPos },
      },
      successEnvelope({ product_id: z.int() }),
    ),

  lookup: (text: string) =>
    apiRequest({ method: 'GET', path: `${BASE}/lookup`, query: { q: text } }, catalogLookupResult),

  importFile: (file: Upload) =>
    submitApiForm(
      { path: `${BASE}/imports`, fields: [], file: { ...file, field: 'file' }, timeoutMs: 60_000 },
      successEnvelope({ batch: catalogImportBatch }),
    ),

  applyImport: (batchId: number, includeReview: boolean) =>
    apiRequest(
      {
        method: 'POST',
        path: `${BASE}/imports/${batchId}/apply`,
        body: { include_review: includeReview },
        timeoutMs: 60_000,
      },
      catalogImportResult,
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
    apiRequest({ method: 'POST', path: `${BASE}/entries/${id}/media/${imageId}/${action}`, body: {} }, entryReply),

  requests: () =>
    apiRequest({ method: 'GET', path: `${BASE}/requests` }, successEnvelope({ rows: z.array(availabilityRequest) })),
}
