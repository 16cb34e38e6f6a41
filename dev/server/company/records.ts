/* What the company keeps of its goods, people and trade. */

/** A colour or another choice of a product. A product without choices has one option, whose name is "". */
export interface ProductOption {
  id: number
  name: string
  active: boolean
  image_url: string
  /** null: the product's price. */
  buy_price: number | null
  sale_price: number | null
  /** Pieces, by branch id. */
  stock: Record<number, number>
}

export interface Product {
  id: number
  name: string
  sku: string
  barcode: string
  category: string
  brand: string
  unit: string
  description: string
  image_url: string
  buy_price: number
  sale_price: number
  low_stock_threshold: number
  active: boolean
  pos_visible: boolean
  store_visible: boolean
  options: ProductOption[]
  created_at: string
}

export interface StockMovement {
  id: number
  at: string
  product_id: number
  option: string
  branch_id: number
  /** What moved it: "opening", "sale", "return", "purchase", "adjustment", "transfer", "writeoff"… */
  type: string
  /** Above 0 when pieces came in. */
  change: number
  /** Of this option in this branch. */
  balance_after: number
  description: string
  user_id: number | null
  document: { kind: string; id: number } | null
}

export interface Supplier {
  id: number
  name: string
  phone: string
  phone2: string
  address: string
  /** Owed to the supplier when the record was made; below 0 when the supplier owed. */
  opening_balance: number
  created_at: string
}

interface PurchaseItem {
  product_id: number
  option: string
  quantity: number
  unit_cost: number
}

export interface Purchase {
  id: number
  invoice_no: string
  /** YYYY-MM-DD */
  date: string
  supplier_id: number
  branch_id: number
  status: 'draft' | 'confirmed' | 'cancelled'
  purchase_mode: 'cash' | 'credit' | 'bank'
  supplier_invoice_no: string
  notes: string
  items: PurchaseItem[]
  /** Taken off the whole invoice. */
  discount: number
  shipping: number
  created_at: string
}

/** Money that went to a supplier. */
export interface SupplierPayment {
  id: number
  supplier_id: number
  /** The invoice it was for; null when it went to the account as a whole. */
  purchase_id: number | null
  amount: number
  /** YYYY-MM-DD */
  date: string
  /** null when no money moved ("offset": goods sold to the supplier). */
  treasury_account_id: number | null
  payment_method: 'cash' | 'bank' | 'offset'
  document_number: string
  note: string
  voucher_id: number | null
  created_at: string
}

export interface Customer {
  id: number
  name: string
  phone: string
  phone2: string
  city: string
  address: string
  notes: string
  branch_id: number | null
  blacklisted: boolean
  /** Money of the customer's that no document has used up yet. */
  advance: number
  created_at: string
}

export const ORDER_STATUSES = ['تم الطلب', 'معباة', 'جاري الشحن', 'تم التوصيل', 'راجع', 'ملغي'] as const

export type OrderStatus = (typeof ORDER_STATUSES)[number]

export interface OrderItem {
  id: number
  product_id: number
  /** The colour or other option; "" for none. */
  option: string
  quantity: number
  price: number
  /** What a piece cost when it was sold. */
  cost: number
  sale_mode: string
}

/** A part of an order's price that came in. */
export interface OrderPayment {
  id: number
  at: string
  /** Below 0 for money taken back. */
  amount: number
  /** null when no money moved, as when an advance is used up. */
  treasury_account_id: number | null
  user_id: number | null
  /** The voucher behind it, if any. */
  voucher_id: number | null
}

/** An invoice of the point of sale is an order too. */
export interface Order {
  id: number
  created_at: string
  customer_id: number
  branch_id: number
  /** Who sold it. */
  user_id: number
  status: OrderStatus
  items: OrderItem[]
  discount: number
  delivery_fee: number
  payments: OrderPayment[]
  carrier_id: number | null
  agent_id: number | null
  waybills: string[]
  note: string
  /** Saved while goods were missing: nothing has left the stock yet. */
  is_stock_locked: boolean
  history: { at: string; movement: string; details: string; user_id: number | null }[]
}

export interface Instalment {
  id: number
  number: number
  /** Due date. */
  date: string
  total: number
  paid: number
  /** A payment once touched it, even if that was taken back since: a new partition leaves it alone. */
  was_paid?: true
}

/** A debt split into instalments: an invoice's, or one that the customer brought along. */
export interface CreditPlan {
  id: number
  customer_id: number
  branch_id: number
  /** null: a debt without an invoice. */
  invoice_id: number | null
  reference: string
  created_at: string
  installments: Instalment[]
  history: { id: number; actor: string; date: string; reason: string; before: Instalment[]; after: Instalment[] }[]
}

export interface ExpenseCategory {
  key: string
  label: string
  /** A symbol, shown before the label wherever text is shown. */
  icon: string | null
  builtin: boolean
}

export interface Expense {
  id: number
  title: string
  /** A category's key. */
  category: string
  amount: number
  note: string
  /** YYYY-MM-DD */
  expense_date: string
  /** hh:mm, or "" for any time of that day. */
  post_time: string
  treasury_account_id: number | null
  branch_id: number
  status: 'posted' | 'scheduled'
  series: { id: string; index: number; total: number } | null
  /** Made by paying salaries, and undone only there. */
  is_payroll: boolean
  /** The voucher that paid it; only reversing that takes the expense back. */
  voucher_id?: number
  /** The other document that made it, and in which alone it is settled. */
  origin?: string
  created_at: string
}

/** An employee's account. Records carry the names that their fields have in replies. */
export interface User {
  id: number
  name: string
  username: string | null
  /** "admin" may do everything; any other text is a label only. */
  role: string
  active: boolean
  /** The home branch. */
  branch_id: number
  /** Further branches in which the user works. */
  extra_branch_ids: number[]
  role_ids: number[]
  overrides: Map<string, 'grant' | 'deny'>
  must_change_password: boolean
}

export interface Role {
  id: number
  name: string
  description: string
  permissions: string[]
}

/** Everybody on the payroll, with or without an account. */
export interface Person {
  id: number
  code: string
  name: string
  phone: string
  job_title: string
  branch_id: number
  department: string
  joined_on: string
  /** Monthly, in dinars. */
  salary: number
  /** The person's account, if any. */
  employee_id: number | null
}

export interface Branch {
  id: number
  code: string
  name: string
  short_name: string
  branch_type: string
  governorate: string
  city: string
  address: string
  phone: string
  email: string
  manager_name: string
  /** YYYY-MM-DD */
  opened_on: string
  is_active: boolean
  is_default: boolean
  created_at: string
  archived_at: string
  archive_reason: string
}

/** A company that carries parcels to the customers. */
export interface Carrier {
  id: number
  name: string
  phone: string
  /** Its fee for one parcel. */
  price: number
  notes: string
}

export interface DeliveryAgent {
  id: number
  name: string
  phone: string
  active: boolean
  carrier_id: number | null
}
