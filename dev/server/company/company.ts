import type { TimeFormat } from '../../../shared/session'
import { notFound } from '../http/refusal'
import { CommandKeys } from '../http/revisions'
import { Sessions } from '../http/sessions'
import { Books } from './books'
import type { Product, StockMovement } from './products'
import type { Purchase, Supplier, SupplierPayment } from './purchasing'
import type { CreditPlan, Customer, Order } from './sales'
import { seedCompany } from './seed'
import { EXPENSE_CATEGORIES, type Expense, type ExpenseCategory } from './spending'
import type { Person, Role, User } from './staff'
import { Table } from './tables'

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

export interface CompanyOptions {
  /** How many products the company sells; 1,248 unless given. */
  products?: number
  /** How many orders it has had; 2,418 unless given. */
  orders?: number
  /** The clock of server and company. */
  now?: () => Date
}

/** Everything that the sample company consists of. Groups that need more state keep it with `partOf`. */
export class Company {
  readonly id = 7
  readonly slug = 'alrafidain'
  readonly name = 'شركة الرافدين للتجارة'
  readonly business_type = 'wholesale'
  /** Every account's password. The company exists on this computer only. */
  readonly password = 'rafidain-2026'

  readonly settings = {
    timeFormat: '12' as TimeFormat,
    /** Off: the branches work as one. */
    multiBranch: true,
    transferApproval: true,
    /** Whether the till asks from which place of the branch a line is taken. Such a branch can't sell offline. */
    salePlaces: false,
  }

  readonly branches = new Table<Branch>()
  readonly users = new Table<User>()
  readonly roles = new Table<Role>()
  readonly people = new Table<Person>()
  readonly products = new Table<Product>()
  readonly stockMovements: StockMovement[] = []
  readonly customers = new Table<Customer>()
  readonly orders: Table<Order>
  readonly plans = new Table<CreditPlan>()
  readonly carriers = new Table<Carrier>()
  readonly agents = new Table<DeliveryAgent>()
  readonly suppliers = new Table<Supplier>()
  readonly purchases = new Table<Purchase>()
  readonly supplierPayments = new Table<SupplierPayment>()
  readonly expenseCategories: ExpenseCategory[] = [...EXPENSE_CATEGORIES]
  readonly expenses = new Table<Expense>()
  readonly books: Books

  readonly sessions: Sessions
  readonly keys = new CommandKeys()
  /** Uploaded pictures and other files, by their path on the server. */
  readonly files = new Map<string, { type: string; data: Uint8Array }>()
  private paymentId = 0
  private instalmentId = 0

  constructor(
    readonly now: () => Date,
    firstOrderId: number,
  ) {
    this.orders = new Table(firstOrderId)
    this.books = new Books(now)
    this.sessions = new Sessions(now)
  }

  userNamed(username: string): User {
    const user = this.users.rows.find((user) => user.username === username)
    if (!user) throw notFound(`لا يوجد مستخدم باسم ${username}`)
    return user
  }

  /** The name to show for whoever did something; "" for the system itself. */
  userName(id: number | null) {
    return this.users.find(id)?.name ?? ''
  }

  nextPaymentId() {
    return ++this.paymentId
  }

  nextInstalmentId() {
    return ++this.instalmentId
  }
}

export function createCompany({ products = 1_248, orders = 2_418, now = () => new Date() }: CompanyOptions = {}) {
  const company = new Company(now, Math.max(1, 48_217 - orders))
  seedCompany(company, { products, orders })
  return company
}

/**
 * State that only one group needs, such as its drafts or settings: made when first asked for, once for each company.
 *
 * ```ts
 * const shiftsOf = partOf((company) => ({ shifts: new Table<CashShift>() }))
 * ```
 */
export function partOf<Part>(create: (company: Company) => Part): (company: Company) => Part {
  const parts = new WeakMap<Company, { part: Part }>()
  return (company) => {
    let known = parts.get(company)
    if (!known) {
      known = { part: create(company) }
      parts.set(company, known)
    }
    return known.part
  }
}
