/*
 * Lists, reads, creates and cancels purchase invoices, and finds the products and suppliers needed
 * to write one. The list and the details of a single invoice share one base schema and both end as
 * a PurchaseRow, so a screen can treat them alike; for the single invoice the missing tab is
 * worked out by tabOf. Input arrives in camel case and is renamed to the server's keys just before
 * it is sent. Printing goes to the desktop bridge and editing to a server page.
 */
import { z } from 'zod'
import { desktopBridge } from '../bridge'
import { openServerPage } from '../serverPage'
import { get, post } from './calls'
import { namedRecord, optionalFlag, optionalList, optionalText, rowsPage, successEnvelope } from './schemas'

/**
 * "all" can be asked for but is not a tab that an invoice stands under, which is why the enum in
 * purchaseRow leaves it out. A new tab has to be added in both places.
 */
export const PURCHASE_TABS = ['all', 'draft', 'confirmed', 'unpaid', 'cancelled'] as const
export type PurchaseTab = (typeof PURCHASE_TABS)[number]

/**
 * supplier_id may be null, both on the invoice and in the type, but the key itself must be
 * present. The same holds for product_id in a line.
 */
const purchaseInvoice = z.object({
  id: z.int(),
  invoice_no: z.string(),
  date: z.string(),
  supplier_id: z.int().nullable(),
  supplier: z.string(),
  status: z.string(),
  supplier_invoice_no: z.string(),
  notes: z.string(),
  item_count: z.int(),
  grand_total: z.number(),
  paid_total: z.number(),
  remaining_total: z.number(),
  purchase_mode: z.string(),
  items: z.array(
    z.object({
      product_id: z.int().nullable(),
      product: z.string(),
      color: z.string(),
      quantity: z.number(),
      unit_cost: z.number(),
      line_total: z.number(),
    }),
  ),
  payments: z.array(
    z.object({
      amount: z.number(),
      paid_at: z.string(),
      payment_method: z.string(),
      account_name: z.string(),
      note: z.string(),
    }),
  ),
})
/**
 * The list reply brings tab and first_product ready made. purchaseDetails has to produce the same
 * two keys, which its PurchaseRow return type enforces.
 */
const purchaseRow = purchaseInvoice.extend({
  tab: z.enum(['draft', 'confirmed', 'unpaid', 'cancelled']),
  first_product: z.string(),
})
export type PurchaseRow = z.infer<typeof purchaseRow>

/** A single invoice comes without the two fields that the list adds. */
const purchaseDetails = purchaseInvoice.transform(
  (invoice): PurchaseRow => ({
    ...invoice,
    tab: tabOf(invoice),
    first_product: invoice.items[0]?.product ?? '',
  }),
)

/**
 * The status is tested before the money, and that order matters: a cancelled invoice with 5
 * remaining stays under "cancelled" and a draft with 5 remaining under "draft". Any other status,
 * even an unknown one, is sorted by what is left to pay.
 */
function tabOf({ status, remaining_total }: z.infer<typeof purchaseInvoice>): PurchaseRow['tab'] {
  if (status === 'cancelled') return 'cancelled'
  if (status === 'draft' || status === 'draft_editing') return 'draft'
  // With 5 remaining the tab is "unpaid"; with 0, or a negative rest, it is "confirmed".
  return remaining_total > 0 ? 'unpaid' : 'confirmed'
}

const purchasePage = rowsPage(purchaseRow).extend({
  success: z.literal(true),
  /** Tab → number of invoices. */
  counts: z.record(z.string(), z.int()),
  summary: z.object({
    total_amount: z.number(),
    count: z.int(),
    draft: z.int(),
    unpaid: z.int(),
    remaining_amount: z.number(),
  }),
  suppliers: z.array(namedRecord),
})

/**
 * For a colour, only the name is required. Its quantity and cost may be missing or null, so a
 * reader needs a fallback for both.
 */
const purchaseSearchProduct = z.object({
  id: z.int(),
  name: z.string(),
  sku: optionalText,
  barcode: optionalText,
  buy_price: z.number(),
  quantity: z.number(),
  has_colors: optionalFlag,
  colors: optionalList(
    z.object({
      name: z.string(),
      qty: z.number().nullish(),
      id: z.number().optional(),
      buy_price: z.number().nullish(),
      image_url: z.string().optional(),
      active: z.boolean().optional(),
    }),
  ),
})
export type PurchaseSearchProduct = z.infer<typeof purchaseSearchProduct>

export type PurchaseListRequest = {
  tab: PurchaseTab
  page: number
  pageSize: number
  search?: string
  supplierId?: number
  dateFrom?: string
  dateTo?: string
}

/**
 * The outer keys are renamed in create, but the lines and payments already use the server's names,
 * because create spreads them into the body.
 */
export type PurchaseInvoiceInput = {
  /** 0: none chosen. */
  supplierId: number
  purchaseDate: string
  mode: 'cash' | 'credit' | 'bank'
  /** Else it is saved as a draft. */
  confirm: boolean
  supplierInvoiceNo: string
  notes: string
  discount: number
  shippingExtra: number
  lines: {
    product_id: number
    quantity: number
    unit_cost_before_discount: number
    /** For one piece. */
    discount_value: number
    color?: string
  }[]
  payments: { amount: number; payment_method: string; treasury_account_id?: number }[]
}
const purchaseSaveResult = successEnvelope({
  purchase_id: z.int(),
  invoice_no: z.string(),
  message: z.string().optional(),
})

const createdSupplier = successEnvelope({ supplier: namedRecord }).transform((reply) => reply.supplier)

export const purchases = {
  details: (id: number) => get(`/purchases/api/${id}`, purchaseDetails),

  // A supplierId of 0 counts as no filter, as do empty dates and a blank search. The tab is always
  // sent, "all" included.
  list: ({ tab, page, pageSize, search, supplierId, dateFrom, dateTo }: PurchaseListRequest) =>
    get('/purchases/api/page', purchasePage, {
      tab,
      page,
      page_size: pageSize,
      search: search?.trim() || undefined,
      supplier_id: supplierId || undefined,
      date_from: dateFrom || undefined,
      date_to: dateTo || undefined,
    }),

  // The text is sent exactly as typed, without the trim that list applies. The reply is a bare
  // array with no success envelope.
  searchProducts: (text: string) => get('/purchases/api/products/search', z.array(purchaseSearchProduct), { q: text }),

  // A supplierId of 0 is sent as 0, unlike in list. An empty color and a treasury account of 0
  // turn into undefined instead. The confirm flag becomes the status "confirmed" or "draft", and
  // the call is allowed 30 seconds.
  create: (invoice: PurchaseInvoiceInput) =>
    post(
      '/purchases/create',
      purchaseSaveResult,
      {
        supplier_id: invoice.supplierId,
        purchase_date: invoice.purchaseDate,
        purchase_mode: invoice.mode,
        status: invoice.confirm ? 'confirmed' : 'draft',
        supplier_invoice_no: invoice.supplierInvoiceNo.trim(),
        notes: invoice.notes.trim(),
        discount_value: invoice.discount,
        shipping_extra: invoice.shippingExtra,
        items: invoice.lines.map(({ color, ...line }) => ({ ...line, color: color || undefined })),
        payments: invoice.payments.map(({ treasury_account_id, ...payment }) => ({
          ...payment,
          treasury_account_id: treasury_account_id || undefined,
        })),
      },
      { timeoutMs: 30_000 },
    ),

  // Both values are trimmed, but an empty phone is still sent as an empty text. Callers get the
  // supplier record itself, since createdSupplier unwraps it.
  quickCreateSupplier: ({ name, phone }: { name: string; phone: string }) =>
    post('/suppliers/api/quick-create', createdSupplier, { name: name.trim(), phone: phone.trim() }),

  // Everything the server needs is in the path, so the body is an empty object.
  cancel: (id: number) => post(`/purchases/api/${id}/cancel`, successEnvelope({ message: z.string().optional() }), {}),

  // Hands over just the kind and the id; the invoice is not fetched here first.
  print: (id: number) => desktopBridge().print.open({ kind: 'purchase', id }),

  openEditor: (id: number) => openServerPage(`/purchases/edit/${id}`),
}
