import { conflict } from '../http/refusal'
import { Table } from './tables'
import { businessDate, timestamp } from './time'

export type AccountType = 'asset' | 'liability' | 'equity' | 'revenue' | 'expense'

export interface LedgerAccount {
  id: number
  code: string
  name: string
  type: AccountType
  /** Debits less credits. */
  balance: number
}

interface TreasuryAccount {
  id: number
  name: string
  type: 'cash' | 'bank' | 'wallet'
  /** null: shared by all branches. */
  branch_id: number | null
  is_default: boolean
  ledger_id: number
}

/** The record that a journal entry comes from, such as an order or a voucher. */
export interface Source {
  type: string
  id: number
}

export interface Entry {
  id: number
  number: string
  at: string
  /** The business day. */
  date: string
  description: string
  debit_id: number
  credit_id: number
  amount: number
  branch_id: number | null
  source: Source | null
  /** An opposite entry has taken this one back. */
  is_reversed: boolean
}

const CHART = {
  receivables: ['1200', 'ذمم العملاء', 'asset'],
  supplier_advances: ['1250', 'دفعات مقدمة للموردين', 'asset'],
  employee_advances: ['1260', 'سلف الموظفين', 'asset'],
  loans_granted: ['1270', 'قروض ممنوحة', 'asset'],
  inventory: ['1300', 'المخزون', 'asset'],
  fixed_assets: ['1500', 'الأصول الثابتة', 'asset'],
  payables: ['2100', 'ذمم الموردين', 'liability'],
  customer_advances: ['2150', 'دفعات مقدمة من العملاء', 'liability'],
  loans_received: ['2200', 'قروض مستلمة', 'liability'],
  accrued_expenses: ['2300', 'مصاريف مستحقة', 'liability'],
  capital: ['3100', 'رأس المال', 'equity'],
  drawings: ['3200', 'سحوبات المالك', 'equity'],
  opening: ['3900', 'أرصدة افتتاحية', 'equity'],
  sales: ['4100', 'المبيعات', 'revenue'],
  other_income: ['4900', 'إيرادات أخرى', 'revenue'],
  cost_of_sales: ['5100', 'كلفة البضاعة المباعة', 'expense'],
  expenses: ['5200', 'مصاريف تشغيلية', 'expense'],
  salaries: ['5250', 'الرواتب والأجور', 'expense'],
  finance_costs: ['5300', 'فوائد ورسوم تمويل', 'expense'],
  stock_losses: ['5400', 'تلف وفروقات المخزون', 'expense'],
} as const satisfies Record<string, readonly [string, string, AccountType]>
export type AccountKey = keyof typeof CHART

/** An account of the chart by its key, or a cash box, bank account or wallet by its id. */
export type Account = AccountKey | { treasury: number } | { ledger: number }

export interface Posting {
  debit: Account
  credit: Account
  /** Whole dinars; nothing is booked for 0. */
  amount: number
  description: string
  branch_id: number | null
  source?: Source
  /** Now unless given. */
  at?: string
}

/** The journal. Whatever moves money, stock value or debts is booked here, and every report adds up from it. */
export class Books {
  readonly accounts = new Table<LedgerAccount>()
  readonly treasury = new Table<TreasuryAccount>()
  readonly entries: Entry[] = []
  /** Months (YYYY-MM) in which nothing may be booked any more. */
  readonly closedMonths = new Set<string>()
  /** Lets accounts be overdrawn. */
  allowNegative = false
  private readonly bySource = new Map<string, Entry[]>()
  private readonly chart = {} as Record<AccountKey, LedgerAccount>

  constructor(private readonly now: () => Date) {
    for (const key of Object.keys(CHART) as AccountKey[]) {
      const [code, name, type] = CHART[key]
      this.chart[key] = this.accounts.add({ code, name, type, balance: 0 })
    }
  }

  addTreasury(account: Omit<TreasuryAccount, 'id' | 'ledger_id'>) {
    const code = String(1101 + this.treasury.rows.length)
    const ledger = this.accounts.add({ code, name: account.name, type: 'asset', balance: 0 })
    return this.treasury.add({ ...account, ledger_id: ledger.id })
  }

  /** Which account of the chart each kind of movement uses. */
  get mappings() {
    return Object.entries(this.chart).map(([key, account]) => ({ key: key as AccountKey, account }))
  }

  /** Lets kinds of movements use other accounts from now on. What an old one still holds would get lost. */
  remap(changes: readonly { key: AccountKey; account_id: number }[]) {
    const accounts = changes.map(({ key, account_id }) => {
      const [old, account] = [this.chart[key], this.accounts.get(account_id, 'الحساب المحاسبي غير موجود.')]
      if (account !== old && old.balance) throw conflict(`لا يمكن تغيير ربط ${old.name}؛ للحساب رصيد.`)
      if (account.type !== old.type) throw conflict(`نوع الحساب لا يناسب ${old.name}.`)
      return { key, account }
    })
    for (const { key, account } of accounts) this.chart[key] = account
  }

  account(account: Account): LedgerAccount {
    if (typeof account === 'string') return this.chart[account]
    if ('ledger' in account) return this.accounts.get(account.ledger)
    return this.accounts.get(this.treasury.get(account.treasury, 'الحساب المالي غير موجود.').ledger_id)
  }

  /** In the sense of the account's own side: what an asset holds, what is owed on a liability. */
  balance(account: Account) {
    const { type, balance } = this.account(account)
    return type === 'asset' || type === 'expense' ? balance : 0 - balance
  }

  /** Refuses a payment that an account cannot cover. Call it before anything is changed. */
  expectFunds(treasuryId: number, amount: number) {
    if (!this.allowNegative && this.balance({ treasury: treasuryId }) < amount)
      throw conflict(`رصيد ${this.treasury.get(treasuryId).name} لا يكفي لهذه العملية.`)
  }

  /** Refuses a booking in a closed month. Call it before anything is changed. */
  expectOpen(date: string) {
    if (this.closedMonths.has(date.slice(0, 7))) throw conflict(`الفترة ${date.slice(0, 7)} مقفلة.`)
  }

  post({ debit, credit, amount, description, branch_id, source, at = timestamp(this.now()) }: Posting) {
    if (amount === 0) return
    const debited = this.account(debit)
    const credited = this.account(credit)
    debited.balance += amount
    credited.balance -= amount
    const id = this.entries.length + 1
    const entry: Entry = {
      id,
      number: `JE-${String(id).padStart(6, '0')}`,
      at,
      date: businessDate(at),
      description,
      debit_id: debited.id,
      credit_id: credited.id,
      amount,
      branch_id,
      source: source ?? null,
      is_reversed: false,
    }
    this.entries.push(entry)
    if (!source) return
    const key = `${source.type} ${source.id}`
    const booked = this.bySource.get(key)
    if (booked) booked.push(entry)
    else this.bySource.set(key, [entry])
  }

  /** What was booked for a record, oldest first. */
  entriesOf({ type, id }: Source): readonly Entry[] {
    return this.bySource.get(`${type} ${id}`) ?? []
  }

  /** Takes back everything that stands booked for a record, by opposite entries. */
  reverse(source: Source, description: string, at?: string) {
    for (const entry of this.entriesOf(source)) {
      if (entry.is_reversed) continue
      entry.is_reversed = true
      this.post({
        debit: { ledger: entry.credit_id },
        credit: { ledger: entry.debit_id },
        amount: entry.amount,
        description,
        branch_id: entry.branch_id,
        source: { type: `${source.type}_reversal`, id: source.id },
        at,
      })
    }
  }

  /** What went into (positive) and out of a cash box, bank account or wallet, oldest first. */
  movements(treasuryId: number) {
    const { ledger_id } = this.treasury.get(treasuryId)
    const found: { entry: Entry; amount: number }[] = []
    for (const entry of this.entries)
      if (entry.debit_id === ledger_id) found.push({ entry, amount: entry.amount })
      else if (entry.credit_id === ledger_id) found.push({ entry, amount: -entry.amount })
    return found
  }
}
