import { z } from 'zod'
import { DAY_MS } from '../../../shared/baghdadTime'
import { type Company, partOf } from '../company/company'
import { groupBy, search } from '../company/lists'
import type { Product } from '../company/records'
import { Table } from '../company/tables'
import { timestamp } from '../company/time'
import type { Call } from '../http/call'
import { amount, flag, requiredText, text } from '../http/input'
import { conflict, invalid, notFound } from '../http/refusal'
import type { Group } from '../http/router'
import { readColumns, readSheet } from '../output/sheetFile'
import { addPlainProduct, findProducts } from './products'

const BASE = '/api/v1/desktop/catalog'

export const catalog: Group = {
  success: {
    [`GET ${BASE}/settings`]: ['can_manage_inventory', ({ company }) => catalogOf(company).settings],
    [`POST ${BASE}/settings`]: ['manage_settings', saveSettings],
    [`GET ${BASE}/entries`]: ['can_manage_inventory', list],
    [`GET ${BASE}/entries/{id}`]: ['can_manage_inventory', (call) => ({ entry: entryOf(call) })],
    [`POST ${BASE}/entries`]: ['edit_product', create],
    [`POST ${BASE}/entries/{id}`]: ['edit_product', update],
    [`POST ${BASE}/entries/{id}/listing`]: ['edit_product', setListing],
    [`POST ${BASE}/entries/{id}/activate`]: ['edit_product', activate],
    [`POST ${BASE}/entries/{id}/media`]: ['edit_product', addImage],
    [`POST ${BASE}/entries/{id}/media/{image}/{action:verify|unverify|remove}`]: ['edit_product', changeImage],
    [`GET ${BASE}/lookup`]: ['can_manage_inventory', lookup],
    [`POST ${BASE}/imports`]: ['edit_product', previewImport],
    [`POST ${BASE}/imports/{id}/apply`]: ['edit_product', applyImport],
    [`GET ${BASE}/requests`]: ['can_manage_inventory', ({ company }) => ({ rows: availabilityRequests(company) })],
  },
}

/** A model that the store may show before the company has ever bought it. */
interface Entry {
  id: number
  canonical_name: string
  brand: string
  model_number: string
  regional_version: string
  category: string
  description: string
  attributes: Record<string, string>
  verification_status: string
  field_sources: Record<string, { source: string; confidence: number }>
  barcodes: string[]
  media: { id: number; url: string; role: string; rights: string; verified: boolean }[]
  listing: {
    is_published: boolean
    fulfillment_policy: string
    inventory_product_id: number | null
    is_featured: boolean
  } | null
}

interface ImportRow {
  id: number
  row_no: number
  status: 'new' | 'matched' | 'linked' | 'duplicate' | 'needs_review' | 'invalid'
  data: Record<string, string>
  issues: string[]
  match_entry_id: number | null
  match_product_id: number | null
  applied_entry_id: number | null
}

const catalogOf = partOf((company) => {
  const entries = new Table<Entry>()
  for (const [place, product] of company.products.rows.slice(0, 24).entries())
    entries.add({
      ...describe(product),
      verification_status: place % 3 ? 'verified' : 'needs_review',
      field_sources: { brand: { source: 'المخزون', confidence: 95 } },
      media: [{ id: place + 1, url: product.image_url, role: '', rights: 'own_photo', verified: place % 2 === 0 }],
      listing: place % 2 ? null : listed(product.id),
    })
  const awaited = entries.add({
    ...blank,
    canonical_name: 'جهاز عرض منزلي 4K',
    brand: 'أوريون',
    model_number: 'OR-4K20',
    category: 'أجهزة عرض',
    attributes: { الدقة: '4K', السطوع: '2000 لومن' },
    verification_status: 'published',
    listing: { ...listed(null), is_published: true, fulfillment_policy: 'request' },
  })
  return {
    settings: { catalog_layer: true, pos_catalog_search: false },
    entries,
    awaited: awaited.id,
    batches: new Table<{ id: number; filename: string; status: string; rows: ImportRow[] }>(),
    imageId: entries.rows.length,
  }
})

const blank = {
  brand: '',
  model_number: '',
  regional_version: '',
  category: '',
  description: '',
  attributes: {},
  field_sources: {},
  barcodes: [],
  media: [],
  listing: null,
}

const listed = (productId: number | null) => ({
  is_published: false,
  fulfillment_policy: 'stock',
  inventory_product_id: productId,
  is_featured: false,
})

const describe = ({ name, brand, sku, category, description, barcode }: Product) => ({
  ...blank,
  canonical_name: name,
  brand,
  model_number: sku,
  category,
  description,
  barcodes: barcode ? [barcode] : [],
})

const entryOf = (call: Call) => catalogOf(call.company).entries.get(call.id(), 'الموديل غير موجود.')

function saveSettings(call: Call) {
  const { settings } = catalogOf(call.company)
  return Object.assign(
    settings,
    call.read(z.object({ catalog_layer: z.boolean(), pos_catalog_search: z.boolean() }).partial()),
  )
}

const PAGE_SIZE = 50

function list({ company, query }: Call) {
  const page = Math.max(1, query.number('page') ?? 1)
  const found = findEntries(company, query.text('q')).reverse()
  return { rows: found.slice((page - 1) * PAGE_SIZE, page * PAGE_SIZE), total: found.length, page }
}

const findEntries = (company: Company, typed: string) =>
  search(
    catalogOf(company).entries.rows,
    typed,
    (entry) => `${entry.canonical_name} ${entry.brand} ${entry.model_number} ${entry.barcodes.join(' ')}`,
  )

const fields = z.object({
  canonical_name: requiredText('اكتب اسم الموديل.').refine((name) => name.length >= 3, 'اسم الموديل قصير.'),
  brand: text,
  model_number: text,
  regional_version: text,
  category: text,
  description: text,
  barcodes: z.array(text),
  attributes: z.record(z.string(), z.string()),
  verification_status: z.enum(['pending', 'gathering', 'matched', 'needs_review', 'verified', 'published', 'failed']),
})

function read(call: Call, own?: Entry) {
  const sent = call.read(fields)
  const other = catalogOf(call.company).entries.rows.find(
    (entry) => entry !== own && entry.barcodes.some((barcode) => sent.barcodes.includes(barcode)),
  )
  if (other) throw conflict(`الباركود مستخدم للموديل ${other.canonical_name}.`)
  const isPublished = own?.listing?.is_published ?? false
  if (sent.verification_status === 'published' && !isPublished) throw invalid('النشر يتم من قسم النشر.')
  return sent
}

function create(call: Call) {
  return { entry: catalogOf(call.company).entries.add({ ...blank, ...read(call), media: [] }) }
}

function update(call: Call) {
  const entry = entryOf(call)
  return { entry: Object.assign(entry, read(call, entry)) }
}

function setListing(call: Call) {
  const entry = entryOf(call)
  const { publish, policy } = call.read(z.object({ publish: flag, policy: text }))
  if (publish && entry.verification_status !== 'verified') throw conflict('لا يُنشر موديل قبل أن تكون حالته «موثّق».')
  entry.listing = {
    ...(entry.listing ?? listed(null)),
    is_published: publish,
    fulfillment_policy: policy || 'request',
  }
  entry.verification_status = publish ? 'published' : 'verified'
  return { entry }
}

/** Brings the model into the stock, where it starts with nothing. */
function activate(call: Call) {
  const { company } = call
  const entry = entryOf(call)
  const { sale_price, pos_visible } = call.read(z.object({ sale_price: amount, pos_visible: flag }))
  if (entry.listing?.inventory_product_id) throw conflict('الموديل مربوط بمنتج في المخزون مسبقاً.')
  const product = addPlainProduct(company, {
    name: entry.canonical_name,
    sku: entry.model_number,
    barcode: entry.barcodes[0] ?? '',
    category: entry.category,
    brand: entry.brand,
    unit: 'قطعة',
    description: entry.description,
    buy_price: 0,
    sale_price,
    low_stock_threshold: 0,
    pos_visible,
    store_visible: entry.listing?.is_published ?? false,
  })
  entry.listing = { ...(entry.listing ?? listed(null)), inventory_product_id: product.id }
  return { product_id: product.id }
}

function addImage(call: Call) {
  const { company, request } = call
  const entry = entryOf(call)
  const { role, rights } = call.read(z.object({ role: text, rights: text }))
  const [file] = request.files
  if (!file?.type.startsWith('image/')) throw invalid('الصيغ المقبولة: PNG أو JPG أو WebP')
  const part = catalogOf(company)
  const id = ++part.imageId
  const url = `/uploads/catalog/${id}.${file.type.slice(6)}`
  company.files.set(url, file)
  entry.media.push({ id, url, role, rights, verified: false })
  return { entry }
}

function changeImage(call: Call) {
  const entry = entryOf(call)
  const image = entry.media.find(({ id }) => id === call.id('image'))
  if (!image) throw notFound('الصورة غير موجودة.')
  const action = call.word('action')
  if (action !== 'remove') image.verified = action === 'verify'
  else if (image.verified) throw conflict('ألغِ تأكيد الصورة قبل حذفها.')
  else entry.media = entry.media.filter((other) => other !== image)
  return { entry }
}

const isBarcode = (typed: string) => /^\d{8,}$/.test(typed)

function lookup({ company, query }: Call) {
  const typed = query.text('q')
  if (typed.length < 3) throw invalid('اكتب ثلاثة أحرف على الأقل.')
  const known = findEntries(company, typed).slice(0, 10)
  const [product] = findProducts(company.products.rows, typed)
  const isKnown = known.length > 0 || product !== undefined
  return {
    query: typed,
    catalog: known,
    inventory: product ? { id: product.id, name: product.name, sku: product.sku, barcode: product.barcode } : null,
    // The one outside source knows models by their number only.
    candidates:
      isKnown || isBarcode(typed) || !/\d/.test(typed)
        ? []
        : [
            {
              canonical_name: `جهاز ${typed}`,
              brand: 'مدار',
              model_number: typed,
              provider: 'سجل الموديلات',
              confidence: 72,
            },
          ],
  }
}

const IMPORT_COLUMNS = {
  name: /^(الاسم|اسم المنتج|name)$/i,
  brand: /^(العلامة|الماركة|brand)$/i,
  model_number: /^(الموديل|رقم الموديل|model)$/i,
  barcode: /^(الباركود|barcode)$/i,
  category: /^(القسم|التصنيف|category)$/i,
  description: /^(الوصف|description)$/i,
  image_url: /^(رابط الصورة|image)$/i,
  // A catalogue knows neither prices nor stock.
  '': /^(السعر|سعر.*|الكلفة|الكمية|price|cost|qty|quantity)$/i,
}

function previewImport(call: Call) {
  const { company, request } = call
  const { entries, batches } = catalogOf(company)
  const seen = new Set<string>()
  // A supplier's list may be as long as the range itself.
  const entryByCode = new Map(
    entries.rows.flatMap((entry) => [...entry.barcodes, entry.model_number].map((code) => [code, entry] as const)),
  )
  const productByCode = new Map(
    company.products.rows.flatMap((product) => [product.barcode, product.sku].map((code) => [code, product] as const)),
  )
  const rows = readColumns(readSheet(request.files[0]), IMPORT_COLUMNS).map((data, index): ImportRow => {
    const { name = '', model_number = '', barcode = '' } = data
    const known = <Known>(byCode: Map<string, Known>) =>
      (barcode ? byCode.get(barcode) : undefined) ?? (model_number ? byCode.get(model_number) : undefined)
    const entry = known(entryByCode)
    const product = known(productByCode)
    const key = barcode || model_number || name
    const isRepeated = seen.has(key)
    seen.add(key)
    const [status, issue]: [ImportRow['status'], string] = !name
      ? ['invalid', 'الاسم فارغ']
      : isRepeated
        ? ['duplicate', 'مكرر في الملف']
        : entry
          ? ['matched', '']
          : product
            ? ['linked', '']
            : barcode || model_number
              ? ['new', '']
              : ['needs_review', 'بدون باركود أو رقم موديل']
    return {
      id: index + 1,
      row_no: index + 2,
      status,
      data,
      issues: issue ? [issue] : [],
      match_entry_id: entry?.id ?? null,
      match_product_id: product?.id ?? null,
      applied_entry_id: null,
    }
  })
  const batch = batches.add({ filename: request.files[0]?.name ?? '', status: 'preview', rows })
  const counts = Object.fromEntries(
    [...groupBy(rows, (row) => row.status)].map(([name, found]) => [name, found.length]),
  )
  return { batch: { ...batch, counts } }
}

function applyImport(call: Call) {
  const { company } = call
  const { entries, batches } = catalogOf(company)
  const batch = batches.get(call.id(), 'دفعة الاستيراد غير موجودة.')
  const { include_review } = call.read(z.object({ include_review: flag }))
  if (batch.status !== 'preview') throw conflict('نُفّذت هذه الدفعة مسبقاً.')
  batch.status = 'applied'
  const result = { created: 0, updated: 0, linked: 0, skipped: 0 }
  for (const row of batch.rows) {
    const { name, barcode, image_url, ...described } = row.data
    const isTaken = row.status === 'new' || row.status === 'linked' || (include_review && row.status === 'needs_review')
    const entry = entries.find(row.match_entry_id)
    if (row.status === 'matched' && entry) {
      for (const field of ['brand', 'category', 'description', 'model_number'] as const)
        entry[field] ||= described[field] ?? ''
      result.updated++
    } else if (isTaken) {
      const { brand = '', model_number = '', category = '', description = '', ...attributes } = described
      const made = entries.add({
        ...blank,
        canonical_name: name ?? '',
        brand,
        model_number,
        category,
        description,
        attributes,
        barcodes: barcode ? [barcode] : [],
        media: [],
        verification_status: 'needs_review',
        listing: row.match_product_id ? listed(row.match_product_id) : null,
      })
      row.applied_entry_id = made.id
      result[row.status === 'linked' ? 'linked' : 'created']++
    } else result.skipped++
  }
  return { result }
}

/** Customers who want to be told when a model can be had. */
export function availabilityRequests(company: Company) {
  const { entries, awaited } = catalogOf(company)
  return company.customers.rows.slice(0, 3).map(({ id, name, phone, city }) => ({
    id,
    product: entries.get(awaited).canonical_name,
    catalog_product_id: awaited,
    customer_name: name,
    phone,
    city,
    note: id === 1 ? 'يفضل الاتصال مساءً' : '',
    status: 'new',
    created_at: timestamp(company.now().getTime() - id * DAY_MS),
  }))
}
