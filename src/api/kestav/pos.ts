import { z } from 'zod'
import { get, post } from './calls'
import {
  acknowledgement,
  optionalFlag,
  optionalList,
  optionalNumber,
  optionalText,
  positiveInt,
  rowsPage,
  successEnvelope,
} from './schemas'

/** A colour or other variant of a product. */
const posProductOption = z.object({
  name: z.string(),
  qty: z.number().nullish(),
  sale_price: z.number().nullish(),
  image_url: z.string().optional(),
  active: z.boolean().optional(),
  /** Axis name → value. */
  attributes: z.record(z.string(), z.string()).optional(),
})
export type PosProductOption = z.infer<typeof posProductOption>

const posProduct = z.object({
  id: z.int(),
  name: z.string(),
  sku: optionalText,
  barcode: optionalText,
  price: z.number(),
  quantity: optionalNumber,
  image_url: optionalText,
  category: optionalText,
  has_colors: optionalFlag,
  colors: optionalList(posProductOption),
  option_axes: z.array(z.string()).optional(),
  has_exchange_sale: z.boolean().optional(),
  exchange_sale_price: z.number().nullish(),
})
export type PosProduct = z.infer<typeof posProduct>

const posProductPage = rowsPage(posProduct).extend({ success: z.literal(true), categories: z.array(z.string()) })
export type PosProductPage = z.infer<typeof posProductPage>

const posBootstrap = successEnvelope({
  provinces: z.array(z.string()),
  /** Null while the user looks at all branches. */
  branch_id: z.int().nullable(),
  can_edit_price: z.boolean(),
  can_print: z.boolean(),
  can_pay: z.boolean(),
  /** The places of the branch from which a sale line may take its stock. */
  storage_sources: z
    .array(z.object({ key: z.string(), id: positiveInt.nullable(), name: z.string(), automatic: z.boolean() }))
    .optional(),
})
export type PosBootstrap = z.infer<typeof posBootstrap>

const requiredText = z
  .string()
  .nullable()
  .transform((text) => text ?? '')
const posCustomer = z.object({
  id: z.int(),
  name: requiredText,
  phone: requiredText,
  city: optionalText,
  address: optionalText,
  blacklisted: optionalFlag,
  blacklist_message: optionalText,
})
export type PosCustomer = z.infer<typeof posCustomer>

export type NewPosCustomer = { name: string; phone: string; phone2?: string; city: string; address: string }
const addedCustomer = z.object({ status: z.literal('success'), id: z.int(), name: z.string(), phone: z.string() })

type PosSaleLine = {
  product_id: number
  qty: number
  price: number
  color?: string
  sale_mode?: string
  /** Present when the line names its stock source; then `storage_location_id` belongs to it. */
  storage_automatic?: boolean
  storage_location_id?: number | null
}
export type PosSaleRequest = {
  customerId: number
  lines: PosSaleLine[]
  discountAmount: number
  /** The same for every attempt at the same cart. */
  submissionToken: string
  /** The order being edited; null for a new sale. */
  orderId: number | null
  branchId?: number
}
const posOrderResult = successEnvelope({
  invoice_id: z.int(),
  total: z.number(),
  updated: z.boolean().optional(),
  /** Saved, but waiting for stock: no payment follows. */
  stock_locked: z.boolean().optional(),
})
export type PosOrderResult = z.infer<typeof posOrderResult>

const paymentAccount = z.object({
  id: z.int(),
  name: z.string(),
  /** "cash" or "bank". */
  type: z.string(),
  is_default: z.boolean(),
  branch_id: z.int().nullable(),
  branch_name: z.string().nullish(),
  label: z.string(),
})
export type PaymentAccount = z.infer<typeof paymentAccount>
const paymentAccountList = successEnvelope({ accounts: z.array(paymentAccount) }).transform((reply) => reply.accounts)

const saleItem = ({
  product_id,
  qty,
  price,
  color,
  sale_mode,
  storage_automatic,
  storage_location_id,
}: PosSaleLine) => ({
  product_id,
  qty,
  price,
  color: color || undefined,
  sale_mode: sale_mode || undefined,
  ...(storage_automatic !== undefined && { storage_automatic, storage_location_id: storage_location_id ?? null }),
})

export const pos = {
  bootstrap: () => get('/pos/api/bootstrap', posBootstrap),

  products: (request: { page: number; pageSize: number; search?: string; category?: string }) =>
    get('/pos/api/products', posProductPage, {
      page: request.page,
      page_size: request.pageSize,
      search: request.search?.trim() || undefined,
      category: request.category || undefined,
    }),

  searchCustomers: (text: string, branchId?: number) =>
    get('/pos/search-customer', z.array(posCustomer), { q: text, branch_id: branchId || undefined }),

  async addCustomer(customer: NewPosCustomer, branchId?: number): Promise<PosCustomer> {
    const address = customer.address.trim()
    const { id, name, phone } = await post('/pos/add-customer', addedCustomer, {
      name: customer.name.trim(),
      phone: customer.phone.trim(),
      city: customer.city,
      address,
      phone2: customer.phone2?.trim() || undefined,
      branch_id: branchId,
    })
    return { id, name, phone, city: customer.city, address, blacklisted: false, blacklist_message: '' }
  },

  createOrder: ({ customerId, lines, discountAmount, submissionToken, orderId, branchId }: PosSaleRequest) =>
    post(
      '/pos/create-order',
      posOrderResult,
      {
        customer_id: customerId,
        items: lines.map(saleItem),
        discount_amount: discountAmount,
        submission_token: submissionToken,
        order_id: orderId,
        branch_id: branchId || undefined,
      },
      { timeoutMs: 30_000 },
    ),

  paymentAccounts: () => get('/orders/payment-accounts', paymentAccountList),

  /** Pays a finished sale in full into one account. */
  pay: (invoiceId: number, accountId: number, amount: number) =>
    post('/orders/payment', acknowledgement, {
      id: invoiceId,
      payment: 'مسدد',
      payment_allocations: [{ treasury_account_id: accountId, amount }],
    }),
}
