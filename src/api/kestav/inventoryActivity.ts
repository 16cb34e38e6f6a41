/*
 * Lists the stock activity log page by page and exports or prints it under the same filter. `list`
 * builds its own query with the page, while `export` and `print` share `exportQuery`, which has
 * none and so isn't limited to the page on screen. A new filter has to be added in both places, or
 * the exported rows would differ from the listed ones.
 */
import { z } from 'zod'
import { desktopBridge } from '../bridge'
import { get } from './calls'
import { countInt, csvExport, itemsPage, positiveInt, signedExactAmount, unwrapSuccessData } from './schemas'

/** One row of the activity log, with the balance before and after it. */
const inventoryMovement = z.object({
  /** Below 0 for some kinds of record. */
  id: z.int().refine((id) => id !== 0),
  record_kind: z.enum(['movement', 'capture']),
  product_id: positiveInt,
  product_name: z.string(),
  sku: z.string(),
  branch_id: positiveInt,
  branch_name: z.string(),
  created_at: z.iso.datetime(),
  operation: z.string(),
  operation_label: z.string().optional(),
  direction: z.enum(['in', 'out']),
  quantity: positiveInt,
  variant: z.string(),
  before: z.int().nullable(),
  after: z.int().nullable(),
  /** Whose balance it is. */
  balance_basis: z.enum(['product', 'option', 'unknown']),
  actor_name: z.string().nullable(),
  reason: z.string(),
  source_type: z.string().nullable(),
  source_id: countInt.nullable(),
  can_open_source: z.boolean(),
  document_kind: z.enum(['invoice', 'purchase', 'inventory_count', 'stock_transfer']).nullish(),
  document_id: positiveInt.nullish(),
  /** It takes back an earlier movement. */
  reversal: z.boolean(),
  unit_cost: signedExactAmount.nullish(),
  total_cost: signedExactAmount.nullish(),
})
/**
 * Costs may be null or missing, and `before` and `after` may be null. `created_at` must be in UTC:
 * '2026-01-31T10:00:00Z' passes, the same with '+02:00' fails the page.
 */
export type InventoryMovement = z.infer<typeof inventoryMovement>

const inventoryActivityPage = itemsPage(inventoryMovement).extend({
  available: z.boolean(),
  branches: z.array(z.object({ id: positiveInt, name: z.string() })),
  can_view_cost: z.boolean(),
  notice: z.string(),
})

export type InventoryActivityFilter = {
  page: number
  pageSize: number
  search: string
  /** A branch id as text, or empty. */
  branch: string
  /** Empty for both. */
  direction: '' | 'in' | 'out'
  from: string
  to: string
  /**
   * Null, undefined and 0 all mean no product filter, since both queries test whether it is
   * truthy.
   */
  productId?: number | null
}

const BASE = '/api/v1/desktop/inventory-activity'

/** The filter without its page, as the export and the print page take it. */
const exportQuery = ({ search, branch, direction, from, to, productId }: InventoryActivityFilter) => ({
  ...(search && { q: search }),
  ...(branch && { branch_id: Number(branch) }),
  ...((direction === 'in' || direction === 'out') && { direction }),
  ...(from && { from }),
  ...(to && { to }),
  ...(productId && { product_id: productId }),
})

export const inventoryActivity = {
  // Empty values become undefined here, whereas `exportQuery` leaves the member out. The branch
  // stays text: '3' is sent as '3', but as the number 3 for export and print.
  list: ({ page, pageSize, search, branch, direction, from, to, productId }: InventoryActivityFilter) =>
    get(BASE, unwrapSuccessData(inventoryActivityPage), {
      page,
      page_size: pageSize,
      q: search || undefined,
      branch_id: branch || undefined,
      direction: direction || undefined,
      from: from || undefined,
      to: to || undefined,
      product_id: productId || undefined,
    }),

  export: (filter: InventoryActivityFilter) => get(`${BASE}/export`, unwrapSuccessData(csvExport), exportQuery(filter)),

  // The filter's members stand beside `kind` in one flat request, so a filter member must not be
  // called `kind`.
  print: (filter: InventoryActivityFilter) =>
    desktopBridge().print.open({ kind: 'inventory_activity', ...exportQuery(filter) }),
}
