import { z } from 'zod'
import { desktopBridge } from '../bridge'
import { openServerPage } from '../serverPage'
import { get, post } from './calls'
import { rowsPage, successEnvelope } from './schemas'

export const SUPPLIER_TABS = ['all', 'debt', 'credit', 'settled'] as const
export type SupplierTab = (typeof SUPPLIER_TABS)[number]

const supplier = z.object({
  id: z.int(),
  name: z.string(),
  phone: z.string(),
  phone2: z.string(),
  address: z.string(),
  opening_balance: z.number(),
  total_debt: z.number(),
  total_paid: z.number(),
  /** Positive: our debt to him. */
  remaining: z.number(),
  total_purchases: z.number(),
  purchase_count: z.int(),
  payment_count: z.int(),
  last_transaction: z.string(),
  created_at: z.string(),
  /** Suppliers merged into this account. */
  member_count: z.int(),
})
export type Supplier = z.infer<typeof supplier>

const supplierPage = rowsPage(supplier).extend({
  success: z.literal(true),
  /** Tab → number of suppliers. */
  counts: z.record(z.string(), z.int()),
  summary: z.object({ count: z.int(), payable: z.number(), credit: z.number(), purchases: z.number() }),
})

const supplierPurchase = z.object({
  id: z.int(),
  invoice_no: z.string(),
  date: z.string(),
  status: z.string(),
  products_label: z.string(),
  grand_total: z.number(),
  paid_total: z.number(),
  remaining_total: z.number(),
})
export type SupplierPurchase = z.infer<typeof supplierPurchase>

const supplierPayment = z.object({
  id: z.int(),
  date: z.string(),
  amount: z.number(),
  note: z.string(),
  document_number: z.string(),
  /** "offset": settled by a sale to the supplier. Anything else is a payment. */
  payment_method: z.string(),
  invoice_labels: z.array(z.string()),
})
export type SupplierPayment = z.infer<typeof supplierPayment>

const supplierSale = z.object({
  id: z.int(),
  invoice_no: z.string(),
  date: z.string(),
  grand_total: z.number(),
  products_label: z.string(),
})
export type SupplierSale = z.infer<typeof supplierSale>

const supplierDetails = successEnvelope({
  supplier,
  purchases: z.array(supplierPurchase),
  payments: z.array(supplierPayment),
  sales: z.array(supplierSale),
  treasury_accounts: z.array(z.object({ id: z.int(), name: z.string(), is_default: z.boolean() })),
})
export type SupplierDetails = z.infer<typeof supplierDetails>

const supplierWriteResult = successEnvelope({ id: z.int(), message: z.string() })

const supplierSaleProduct = z.object({
  id: z.int(),
  name: z.string(),
  sku: z.string(),
  barcode: z.string(),
  sale_price: z.number(),
  quantity: z.number(),
  has_colors: z.boolean(),
  colors: z.array(z.object({ name: z.string(), qty: z.number(), sale_price: z.number() })),
})
export type SupplierSaleProduct = z.infer<typeof supplierSaleProduct>

const supplierSaleResult = successEnvelope({
  message: z.string(),
  sale_id: z.int(),
  invoice_no: z.string(),
  grand_total: z.number(),
  remaining: z.number(),
  supplier_receivable: z.number(),
})

export type SupplierListRequest = {
  tab: SupplierTab
  search: string
  page: number
  pageSize: number
  sort: 'name' | 'balance' | 'recent'
  /** The smallest balance that a listed supplier carries; 0 sets no bound. */
  minBalance?: number
}
export type SupplierFields = {
  name: string
  phone: string
  phone2: string
  address: string
  /** Only of a new supplier. */
  opening_balance?: number
}
export type SupplierPaymentInput = {
  amount: number
  treasury_account_id: number
  payment_date: string
  document_number: string
  note: string
}
type SupplierSaleLine = { product_id: number; qty: number; price: number; variant_color?: string }

export const suppliers = {
  saleProducts: (text: string) => get('/suppliers/api/sale-products', z.array(supplierSaleProduct), { q: text.trim() }),

  sell: (id: number, lines: SupplierSaleLine[], note: string) =>
    post(
      `/suppliers/api/${id}/sale`,
      supplierSaleResult,
      {
        items: lines.map(({ variant_color, ...line }) => ({ ...line, variant_color: variant_color || undefined })),
        note: note.trim(),
      },
      { timeoutMs: 30_000 },
    ),

  list: ({ tab, search, page, pageSize, sort, minBalance = 0 }: SupplierListRequest) =>
    get('/suppliers/api/page', supplierPage, {
      tab,
      search: search.trim(),
      page,
      page_size: pageSize,
      sort,
      min_balance: minBalance,
    }),

  details: (id: number) => get(`/suppliers/api/${id}`, supplierDetails),

  save: (fields: SupplierFields, id?: number) =>
    post(id ? `/suppliers/api/${id}/update` : '/suppliers/api/create', supplierWriteResult, fields),

  pay: (id: number, payment: SupplierPaymentInput) => post(`/suppliers/api/${id}/pay`, supplierWriteResult, payment),

  openAccount: (id: number) => openServerPage(`/suppliers/${id}`),

  printStatement: (id: number) => desktopBridge().print.open({ kind: 'supplier', id }),
}
