/*
 * Captures the company's lists for one user and serves them in pages. Preparing reads each dataset
 * that the user has permission for and keeps the records and a manifest in memory, under the id
 * that the client chose. The page route reads only from that store, so a snapshot has to be
 * prepared before its pages can be fetched, and paging does not run the lists again. Several
 * datasets come from the handlers of the online routes, so a change to those handlers changes the
 * snapshot too.
 */
import { createHash } from 'node:crypto'
import { z } from 'zod'
import type { Permission } from '../../../shared/session'
import {
  MAX_DATASET_RECORDS,
  SNAPSHOT_DATASETS,
  SNAPSHOT_PAGE_SIZE,
  type SnapshotDataset,
  type SnapshotManifest,
  type SnapshotRecord,
} from '../../../shared/snapshot'
import { partOf } from '../company/company'
import { Call } from '../http/call'
import { key } from '../http/input'
import { notFound, Refusal } from '../http/refusal'
import type { Group, RouteKey } from '../http/router'
import { productDetails, products } from '../products/products'
import { purchaseRow, purchases } from '../purchases/purchases'
import { supplierDetails, suppliers } from '../purchases/suppliers'
import { orderCounts, orderDetails, orderLookups, orders, orderTabs, paymentAccounts } from '../sales/orders'
import { bootstrap, pos, posCustomer } from '../sales/pos'
import { sessionOf } from './auth'

/** The company's lists as they stand at one moment, for reading without the server. */
export const snapshots: Group = {
  success: {
    'POST /api/v1/desktop/snapshots': ['signed in', prepare],
    'GET /api/v1/desktop/snapshots/{id:[0-9a-f-]+}/{dataset:[a-z-]+}': ['signed in', page],
  },
}

/**
 * 21,600,000 ms, which is six hours. It is measured on the company's own clock, company.now(), not
 * on the system's.
 */
const LIFETIME_MS = 6 * 3600 * 1000
/** Nobody looks up much older ones without the server, and each holds a whole reply. */
const DETAILS = 2_000

/**
 * Records are keyed by dataset name. A dataset that the user had no permission for has no key at
 * all, while one that is merely empty has an empty array.
 */
interface Snapshot {
  manifest: Omit<SnapshotManifest, 'success'>
  records: Map<string, SnapshotRecord[]>
}
/**
 * One map per company. An expired snapshot stays in it, so that its id is answered with 410 and
 * not silently prepared again with newer data.
 */
const snapshotsOf = partOf(() => new Map<string, Snapshot>())

function prepare(call: Call) {
  const { id } = call.read(z.object({ id: key, device_id: key }))
  const now = call.company.now().getTime()
  const known = snapshotsOf(call.company)
  const earlier = known.get(id)
  if (earlier && earlier.manifest.expires_at <= now) throw new Refusal(410, 'انتهت صلاحية نسخة البيانات.')
  // Repeating a request with the same id gives the first manifest again and reads no lists, so a
  // client that lost the reply can simply ask once more.
  if (earlier) return earlier.manifest

  const session = sessionOf(call.company, call.user, call.branchId)
  // A dataset without permission becomes an empty array, which flatMap() drops, so it appears
  // neither in the manifest nor among the records.
  const datasets = SNAPSHOT_DATASETS.flatMap((name) => {
    const [permission, read] = contents[name]
    return call.can(permission) ? [{ name, ...read(call) }] : []
  })
  // Nothing in prepare() awaits, so no other request can change the company between two datasets.
  // That is why one time serves as both started_at and captured_at. Each total is the length of
  // the stored array, so it matches what the pages will deliver.
  const manifest: Snapshot['manifest'] = {
    version: 1,
    id,
    tenant_slug: session.tenant.slug,
    user_id: session.user.id,
    branch_id: session.branch?.id ?? null,
    branch_scope: session.branch_scope ?? 'branch',
    permissions: session.permissions,
    started_at: now,
    captured_at: now,
    expires_at: now + LIFETIME_MS,
    datasets: datasets.map(({ name, records, meta = {} }) => ({
      name,
      total: records.length,
      page_size: SNAPSHOT_PAGE_SIZE,
      meta,
    })),
  }
  known.set(id, { manifest, records: new Map(datasets.map(({ name, records }) => [name, records])) })
  return manifest
}

function page(call: Call) {
  const id = call.word('id')
  const dataset = call.word('dataset')
  const snapshot = snapshotsOf(call.company).get(id)
  const records = snapshot?.records.get(dataset)
  // An unknown id, a dataset that was left out and a snapshot of another user all get the same
  // reply.
  if (!records || snapshot?.manifest.user_id !== call.user.id) throw notFound('نسخة البيانات غير موجودة.')
  const cursor = call.query.number('cursor') ?? 0
  // With a page size of 100 and 250 records, the cursors run 0, 100, 200, and the last next_cursor
  // is 250. That equals the manifest's total and so marks the end.
  const next_cursor = Math.min(cursor + SNAPSHOT_PAGE_SIZE, records.length)
  // The rows travel as a string because the digest is taken over exactly these characters. A
  // client can hash what it received, with no need to serialise the rows again and hit the same
  // key order.
  const rows_json = JSON.stringify(records.slice(cursor, next_cursor))
  const digest = createHash('sha256').update(rows_json).digest('hex')
  return { id, dataset, cursor, next_cursor, rows_json, digest }
}

interface Contents {
  records: SnapshotRecord[]
  /** What the list's reply holds beside its rows. */
  meta?: Record<string, unknown>
}

/** Who gets each dataset, and what it holds: the rows and replies that the same user sees online. */
const contents: Record<SnapshotDataset, [Permission, (call: Call) => Contents]> = {
  products: ['can_manage_inventory', (call) => listed(call, products, 'GET /inventory/api/products')],
  'product-details': [
    'can_manage_inventory',
    (call) => details(call.company.products.rows, (product) => ({ product: productDetails(call, product) })),
  ],
  purchases: ['can_manage_inventory', (call) => listed(call, purchases, 'GET /purchases/api/page')],
  'purchase-details': [
    'can_manage_inventory',
    ({ company }) => ({
      records: company.purchases.rows
        .slice(-DETAILS)
        .map((purchase) => ({ id: purchase.id, value: purchaseRow(company, purchase) })),
    }),
  ],
  'purchase-products': [
    'can_manage_inventory',
    (call) => ({
      records: call.company.products.rows.slice(0, MAX_DATASET_RECORDS).map((product) => {
        const details = productDetails(call, product)
        // The spread has to come first, so that quantity is the current stock even if the details
        // hold a field of that name.
        return { ...details, quantity: details.current_stock }
      }),
    }),
  ],
  suppliers: ['can_manage_suppliers', (call) => listed(call, suppliers, 'GET /suppliers/api/page')],
  'supplier-details': [
    'can_manage_suppliers',
    (call) => details(call.company.suppliers.rows, (supplier) => supplierDetails(call, supplier)),
  ],
  'supplier-products': [
    'can_manage_suppliers',
    (call) => ({
      records: listed(call, pos, 'GET /pos/api/products').records.map((row) => ({ ...row, sale_price: row.price })),
    }),
  ],
  orders: [
    'can_see_orders',
    (call) => ({
      records: listed(call, orders, 'GET /orders/data').records.map((row) => ({
        ...row,
        barcode: String(row.id),
        _offline_tabs: orderTabs(call.company.orders.get(row.id)),
      })),
    }),
  ],
  'order-details': [
    'can_see_orders',
    (call) => ({
      records: call.company.orders.rows
        .filter((order) => call.sees(order.branch_id))
        .slice(-DETAILS)
        .map((order) => ({ id: order.id, value: orderDetails(call, order) })),
    }),
  ],
  'order-lookups': ['can_see_orders', ({ company }) => only(orderLookups(company))],
  'order-counts': ['can_see_orders', (call) => only({ counts: orderCounts(call.company.orders.rows) })],
  'pos-products': ['view_pos', (call) => listed(call, pos, 'GET /pos/api/products')],
  'pos-bootstrap': ['view_pos', (call) => only(bootstrap(call))],
  'payment-accounts': ['view_pos', (call) => only(paymentAccounts(call))],
  customers: [
    'view_pos',
    ({ company }) => ({
      records: company.customers.rows
        .slice(-MAX_DATASET_RECORDS)
        .map((customer) => ({ ...posCustomer(customer), phone2: customer.phone2 })),
    }),
  ],
}

/**
 * For a dataset that is one reply and not a list. Records need an id, so the single one gets 1.
 */
const only = (reply: object): Contents => ({ records: [{ id: 1, value: { success: true, ...reply } }] })

/**
 * Keeps the last DETAILS rows of the table: of 2,500 rows, the 501st to the 2,500th. A shorter
 * table is kept whole.
 */
function details<Row extends { id: number }>(rows: readonly Row[], replyOf: (row: Row) => object): Contents {
  return { records: rows.slice(-DETAILS).map((row) => ({ id: row.id, value: { success: true, ...replyOf(row) } })) }
}

/**
 * listed() casts a handler's reply to this without checking it, so a route used there must really
 * answer with rows and total_pages.
 */
interface ListReply extends Record<string, unknown> {
  rows: SnapshotRecord[]
  total_pages: number
}

/** All pages of a list, as its own route answers them. */
function listed(call: Call, group: Group, key: RouteKey): Contents {
  // A route is a pair of permission and handler, and only the handler is taken. The permission
  // that counts is the dataset's own, checked in prepare(): 'supplier-products' reads the POS list
  // under can_manage_suppliers.
  const handler = group.success?.[key]?.[1]
  if (!handler) throw new Error(`no route ${key}`)
  const read = (page: number) => {
    // The query is replaced whole, so nothing from the snapshot request can filter or shift the
    // list. Query values are strings, hence '500'.
    const request = { ...call.request, query: { page: String(page), page_size: '500' }, body: undefined }
    return handler(new Call(call.company, request, {}, call.session)) as ListReply
  }
  // Takes out the rows, the paging fields and the counts, so that meta keeps only what else the
  // first page's reply holds.
  const { rows, page, page_size, total, total_pages, counts, ...meta } = read(1)
  const records = [...rows]
  // Page 1 is already in, so 1,200 rows at 500 a page need two more reads. The limit is tested
  // between pages and not within one, so the last page read may carry the list past it.
  for (let number = 2; number <= total_pages && records.length < MAX_DATASET_RECORDS; number++) {
    records.push(...read(number).rows)
  }
  return { records, meta }
}
