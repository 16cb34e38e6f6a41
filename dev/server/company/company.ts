import type { TimeFormat } from '../../../shared/session'
import { notFound } from '../http/refusal'
import { CommandKeys } from '../http/revisions'
import { Sessions } from '../http/sessions'
import { Books } from './books'
import type {
  Branch,
  Carrier,
  CreditPlan,
  Customer,
  DeliveryAgent,
  Expense,
  ExpenseCategory,
  Order,
  Person,
  Product,
  Purchase,
  Role,
  StockMovement,
  Supplier,
  SupplierPayment,
  User,
} from './records'
import { Table } from './tables'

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
  readonly expenseCategories: ExpenseCategory[] = []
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
