/*
 * Works out the money side of the reports from the books: profit, expenses, cash and what the
 * company owns and owes. Double entries are boiled down by credited() to one signed number per
 * account, and callers flip the sign where spending or an asset should read as positive. Cash goes
 * another way: cashMovements() replays each treasury account from its first booking, and
 * cashFigures() splits the result into real movements and transfers. The functions that take a
 * Call add grouping, labels and pages from the query. equity() comes last in the chain, since it
 * joins profit and cash and explains the gap between them.
 */
import type { AccountKey, Entry, LedgerAccount } from '../company/books'
import type { Company } from '../company/company'
import { groupBy, sum } from '../company/lists'
import type { Expense } from '../company/records'
import type { Call } from '../http/call'
import { stockFigures } from './goods'
import { paged, salesFigures } from './sales'
import { before, changePct, isIn, percentOf, type Range, type Scope, seriesKey } from './scope'

/**
 * Without a branch this hands out the books' own array, not a copy, so callers must filter or read
 * it and never sort or change it in place.
 */
const entriesOf = ({ books }: Company, { branchId }: Scope) =>
  branchId ? books.entries.filter((entry) => entry.branch_id === branchId) : books.entries

/** Credits less debits of each account: what a profit account earned, what flowed out of an asset. */
function credited(entries: readonly Entry[]) {
  // An entry of 100 with debit 5 and credit 9 leaves -100 on 5 and +100 on 9. Both sides get the
  // same amount, so the whole map adds up to zero; the bridge in equity() rests on that.
  const moved = new Map<number, number>()
  for (const { debit_id, credit_id, amount } of entries) {
    moved.set(debit_id, (moved.get(debit_id) ?? 0) - amount)
    moved.set(credit_id, (moved.get(credit_id) ?? 0) + amount)
  }
  return moved
}

/**
 * The range can be given apart from the scope; left out, the scope's own period is used.
 */
const entriesIn = (company: Company, scope: Scope, range: Range = scope) =>
  entriesOf(company, scope).filter((entry) => isIn(range, entry.date))

/**
 * Sales, returns and cost come from salesFigures(), the other lines straight from the accounts.
 * inventory_losses is shown on its own but is already inside other_expenses, so it must not be
 * subtracted a second time from net_profit.
 */
export function profitOf(company: Company, scope: Scope) {
  const entries = entriesIn(company, scope)
  const moved = credited(entries)
  const account = (key: AccountKey) => company.books.account(key).id
  // Spending is debited, which credited() shows as negative, so the sign is turned here.
  // Subtracting from 0 rather than negating keeps an account without entries at 0 instead of -0.
  const spent = (key: AccountKey) => 0 - (moved.get(account(key)) ?? 0)
  // The books are the company's: an employee has no statement of his own.
  const {
    gross,
    net: net_revenue,
    returns,
    discounts,
    cost: cogs,
  } = salesFigures(company, { ...scope, employeeId: null })
  const operating_expenses = spent('expenses') + spent('salaries')
  const inventory_losses = spent('stock_losses')
  // Income is credited, so spent('other_income') is negative and lowers the sum: finance costs of
  // 30, losses of 20 and other income of 60 make -10, which then raises net_profit.
  const other_expenses = spent('finance_costs') + inventory_losses + spent('other_income')
  const gross_profit = net_revenue - cogs
  return {
    gross_revenue: gross,
    returns,
    discounts,
    net_revenue,
    cogs,
    gross_profit,
    operating_expenses,
    depreciation: 0,
    savings_fees: 0,
    other_expenses,
    inventory_losses,
    net_profit: gross_profit - operating_expenses - other_expenses,
  }
}

/** Revenue and profit of each day, month or year of the period. */
function profitTrend(company: Company, scope: Scope, grain: string) {
  // Types are looked up once for all periods, because the map of credited() knows accounts only by
  // id.
  const types = new Map(company.books.accounts.rows.map(({ id, type }) => [id, type]))
  const sales = company.books.account('sales').id
  // A day, month or year without entries gets no point. Keys are unique after grouping, so the
  // sort needs no case for equal ones.
  return [...groupBy(entriesIn(company, scope), (entry) => seriesKey(entry.date, grain))]
    .map(([key, entries]) => {
      const moved = credited(entries)
      // Revenue is positive and expenses are negative here, so plain addition gives the profit.
      // Accounts of other types count as 0; with them the sum would be zero for every period.
      const net_profit = sum(moved, ([id, amount]) =>
        types.get(id) === 'revenue' || types.get(id) === 'expense' ? amount : 0,
      )
      return { key, revenue: moved.get(sales) ?? 0, net_profit }
    })
    .sort((a, b) => (a.key < b.key ? -1 : 1))
}

export function profit(call: Call, scope: Scope) {
  const { company, query } = call
  const statement = profitOf(company, scope)
  // The same statement for the period before, so that the two can be compared field by field here
  // and line by line in print.
  const previous = profitOf(company, before(scope))
  const change = (name: 'net_revenue' | 'gross_profit' | 'net_profit') => changePct(statement[name], previous[name])
  return {
    statement,
    previous,
    margins: {
      gross_margin_pct: percentOf(statement.gross_profit, statement.net_revenue),
      net_margin_pct: percentOf(statement.net_profit, statement.net_revenue),
    },
    change_pct: {
      net_revenue: change('net_revenue'),
      gross_profit: change('gross_profit'),
      net_profit: change('net_profit'),
    },
    trend: profitTrend(company, scope, query.text('grain') || 'month'),
  }
}

/** Nobody is named on an expense, so none belongs to an employee. */
const expensesIn = (company: Company, scope: Scope) =>
  company.expenses.rows.filter(
    (expense) =>
      expense.status === 'posted' &&
      !scope.employeeId &&
      (!scope.branchId || expense.branch_id === scope.branchId) &&
      isIn(scope, expense.expense_date),
  )

/**
 * An expense whose category is no longer found still gets a label, the one for "other".
 */
const categoryLabel = (company: Company, { category }: Expense) =>
  company.expenseCategories.find(({ key }) => key === category)?.label ?? 'أخرى'

/**
 * Gives an empty text when no treasury account is found, which lets expenseFigures() put its own
 * label in place.
 */
const accountName = (company: Company, expense: Expense) =>
  company.books.treasury.find(expense.treasury_account_id)?.name ?? ''

/**
 * Used for the breakdown as well as the list: found holds the single expenses, rows their groups,
 * and both add up to total.
 */
export function expenseFigures(company: Company, scope: Scope, by = 'category') {
  const found = expensesIn(company, scope)
  const total = sum(found, (expense) => expense.amount)
  // Each grouping turns an expense into its label, and the label is also the key. Two categories
  // that read the same therefore end up in one row.
  const groups: Record<string, (expense: Expense) => string> = {
    category: (expense) => categoryLabel(company, expense),
    // Expenses carry no employee, so this grouping gives a single row labelled as unspecified.
    employee: () => 'غير محدد',
    branch: (expense) => company.branches.get(expense.branch_id).name,
    account: (expense) => accountName(company, expense) || 'غير مدفوع',
    // The first seven characters of the day are its year and month.
    month: (expense) => expense.expense_date.slice(0, 7),
  }
  // A grouping without an entry above, such as 'week', puts all expenses into one row with an
  // empty label instead of failing.
  const rows = [...groupBy(found, groups[by] ?? (() => ''))]
    .map(([label, expenses]) => ({
      key: label,
      label,
      count: expenses.length,
      amount: sum(expenses, (expense) => expense.amount),
    }))
    .sort((a, b) => b.amount - a.amount)
  const then = sum(expensesIn(company, before(scope)), (expense) => expense.amount)
  return { found, rows, total, change_pct: changePct(total, then) }
}

export function expenses(call: Call, scope: Scope) {
  const { company, query } = call
  const by = query.text('by') || 'category'
  const { found, rows, total, change_pct } = expenseFigures(company, scope, by)
  // The metrics and the breakdown cover the whole period; only the list is cut into pages.
  // toSorted() leaves found in its own order.
  return {
    metrics: { total, count: found.length, change_pct },
    breakdown: { by, rows },
    ...paged(
      call,
      found.toSorted((a, b) => (a.expense_date < b.expense_date ? 1 : -1)),
      (expense) => ({
        id: expense.id,
        date: expense.expense_date,
        category: categoryLabel(company, expense),
        description: expense.title,
        amount: expense.amount,
        employee: '',
        branch: company.branches.get(expense.branch_id).name,
        account: accountName(company, expense),
        payment_method: company.books.treasury.find(expense.treasury_account_id)?.type === 'cash' ? 'نقدي' : 'بنك',
      }),
    ),
  }
}

/**
 * An account whose branch is null is shared and belongs to each branch's view. Adding up the
 * figures of several branches would count it more than once.
 */
const accountsOf = ({ books }: Company, { branchId }: Scope) =>
  books.treasury.rows.filter((account) => !branchId || account.branch_id === branchId || account.branch_id === null)

/** What moved the money of the scope's accounts, oldest first. */
export function cashMovements(company: Company, scope: Scope) {
  const { books } = company
  // Taken from all treasury accounts, not just those in scope, so money sent to another branch's
  // account still counts as a transfer and not as spending.
  const isTreasury = new Set(books.treasury.rows.map((account) => account.ledger_id))
  return accountsOf(company, scope).map((account) => {
    let balance = 0
    // Bookings may be made for an earlier day.
    const inOrder = books
      .movements(account.id)
      .sort((a, b) => (a.entry.date < b.entry.date ? -1 : a.entry.date > b.entry.date ? 1 : 0))
    // The balance runs over the account's whole history, so the sort must come first and the cut
    // to the period last. Cutting earlier would start the balance at 0 instead of at the opening
    // sum.
    const movements = inOrder.map(({ entry, amount }) => {
      balance += amount
      // Money that came in has this account on the debit side, so the other side is the credited
      // one; for money that went out it is the reverse.
      const other = amount > 0 ? entry.credit_id : entry.debit_id
      return { account, entry, amount, other, is_transfer: isTreasury.has(other), balance }
    })
    // The balance after the last movement before the period, or 0 if there was none. With +100
    // before the period and -30 and +50 within it, opening is 100 and closing 120.
    const opening = movements.findLast(({ entry }) => entry.date < scope.from)?.balance ?? 0
    const closing = movements.findLast(({ entry }) => entry.date <= scope.to)?.balance ?? 0
    return { account, movements: movements.filter(({ entry }) => isIn(scope, entry.date)), opening, closing }
  })
}
type Movement = ReturnType<typeof cashMovements>[number]['movements'][number]

/**
 * Adds up one direction only and always as a positive number: of 50 and -30, direction 1 gives 50
 * and direction -1 gives 30.
 */
export const total = (movements: readonly Movement[], direction: 1 | -1) =>
  sum(movements, ({ amount }) => Math.max(0, direction * amount))

export function cashFigures(company: Company, scope: Scope) {
  const accounts = cashMovements(company, scope)
  const all = accounts.flatMap(({ movements }) => movements)
  // Transfers only shift money between the company's own accounts, so they are kept out of cash_in
  // and cash_out, which would otherwise both grow by the same sum.
  const moved = all.filter((movement) => !movement.is_transfer)
  return {
    accounts,
    moved,
    transfers: all.filter((movement) => movement.is_transfer),
    cash_in: total(moved, 1),
    cash_out: total(moved, -1),
    opening: sum(accounts, (account) => account.opening),
    closing: sum(accounts, (account) => account.closing),
  }
}

const name = (company: Company, ledgerId: number) => company.books.accounts.get(ledgerId).name

export function cash(call: Call, scope: Scope) {
  const { company } = call
  const { accounts, transfers, cash_in, cash_out, opening, closing } = cashFigures(company, scope)
  // A transfer shows up once in each account it touches. Keeping the outgoing side alone counts it
  // once and gives the row its sender.
  const sent = transfers.filter((movement) => movement.amount < 0)
  // Newest first, and by falling entry id at the same moment. flatMap() makes a new array, so the
  // accounts' own lists stay oldest first, as last_movement needs.
  const all = accounts
    .flatMap(({ movements }) => movements)
    .sort((a, b) => (a.entry.at < b.entry.at ? 1 : a.entry.at > b.entry.at ? -1 : b.entry.id - a.entry.id))
  // The figures of a single account include transfers, since its closing balance depends on them;
  // the metrics leave them out. The accounts' sums can therefore be larger than the metrics.
  return {
    metrics: { cash_in, cash_out, opening, closing, transfers: total(sent, -1) },
    accounts: accounts.map(({ account, movements, opening, closing }) => ({
      id: account.id,
      name: account.name,
      type: account.type,
      is_cash: account.type === 'cash',
      opening,
      cash_in: total(movements, 1),
      cash_out: total(movements, -1),
      closing,
      last_movement: movements.at(-1)?.entry.date ?? null,
    })),
    ...paged(call, all, ({ account, entry, amount, other, is_transfer, balance }) => ({
      date: entry.at,
      account: account.name,
      type: is_transfer ? 'تحويل' : amount > 0 ? 'قبض' : 'صرف',
      reason: name(company, other),
      reference: entry.number,
      invoice_id: entry.source?.type.startsWith('invoice') ? entry.source.id : null,
      description: entry.description,
      cash_in: Math.max(0, amount),
      cash_out: Math.max(0, -amount),
      balance,
      is_transfer,
    })),
    transfers: sent
      .slice(-50)
      .reverse()
      .map(({ account, entry, amount, other }) => ({
        id: entry.id,
        date: entry.at,
        from: account.name,
        to: name(company, other),
        amount: -amount,
        note: entry.description,
      })),
  }
}

export function cashflow(call: Call, scope: Scope) {
  const { company, query } = call
  const { moved, transfers, cash_in, cash_out, opening, closing } = cashFigures(company, scope)
  // Groups by the account on the other side. One account can stand in both lists: 100 received
  // from it and 20 paid back give an inflow of 100 and an outflow of 20. Lines of 0 are dropped.
  const lines = (direction: 1 | -1) =>
    [...groupBy(moved, (movement) => movement.other)]
      .map(([id, movements]) => ({ key: String(id), label: name(company, id), amount: total(movements, direction) }))
      .filter((line) => line.amount)
      .sort((a, b) => b.amount - a.amount)
  const grain = query.text('grain') || 'day'
  // net leaves transfers out, so net_transfers has to be added to get from opening to closing. The
  // two sides of a transfer within the scope cancel out; one that leaves the branch does not.
  return {
    flow: {
      opening,
      inflow: cash_in,
      outflow: cash_out,
      net: cash_in - cash_out,
      net_transfers: sum(transfers, (movement) => movement.amount),
      closing,
      inflows: lines(1),
      outflows: lines(-1),
    },
    grain,
    series: [...groupBy(moved, ({ entry }) => seriesKey(entry.date, grain))]
      .map(([key, movements]) => {
        const [inflow, outflow] = [total(movements, 1), total(movements, -1)]
        return { key, inflow, outflow, net: inflow - outflow }
      })
      .sort((a, b) => (a.key < b.key ? -1 : 1)),
  }
}

/**
 * Groups thousands with commas, so 1500000 reads 1,500,000 before the currency sign.
 */
const dinars = (amount: number) => `${amount.toLocaleString('en-US')} د.ع`

/** What the company owns and owes now, and how the period's profit turned into money, or into something else. */
export function equity(call: Call, scope: Scope) {
  const { company } = call
  const { books } = company
  const { accounts, treasury } = books
  // Treasury accounts also exist as ledger accounts. They are listed by their balances, so they
  // are skipped among the other assets and in the bridge, or cash would count twice.
  const isCash = new Set(treasury.rows.map((account) => account.ledger_id))
  // All entries up to now, whatever the period; the position is a standing balance, while moved
  // further down covers the period alone.
  const held = credited(entriesOf(company, scope))
  // Assets grow by debits and come out of credited() as negative, hence sign -1 for them and 1 for
  // liabilities. Accounts that stand at 0 are left out.
  const side = (type: LedgerAccount['type'], sign: 1 | -1) =>
    accounts.rows
      .filter((account) => account.type === type && !isCash.has(account.id) && held.get(account.id))
      .map(({ id, code, name }) => ({ key: code, label: name, amount: sign * (held.get(id) ?? 0) }))
  const balances = accountsOf(company, scope).map(({ id, name }) => {
    const balance = company.books.balance({ treasury: id })
    return { key: `cash-${id}`, label: name, amount: balance }
  })
  const stock = books.account('inventory').code
  const assets = [
    ...balances.filter((line) => line.amount),
    ...side('asset', -1).map((line) =>
      // The first stock was booked for the whole company.
      line.key === stock && scope.branchId ? { ...line, amount: stockFigures(company, scope).value } : line,
    ),
  ]
  const liabilities = side('liability', 1)
  const total_assets = sum(assets, (line) => line.amount)
  const total_liabilities = sum(liabilities, (line) => line.amount)

  const statement = profitOf(company, scope)
  const { net_profit } = statement
  const { opening, closing } = cashFigures(company, scope)
  // Measured with transfers included, unlike cash_in less cash_out.
  const net_change = closing - opening
  const moved = credited(entriesIn(company, scope))
  // Entries add up to zero, so the growth of cash equals the profit plus the credits of the
  // remaining accounts. With a profit of 100, customers owing 30 more (-30) and suppliers being
  // owed 20 more (+20), cash grows by 90.
  const lines = accounts.rows
    .filter(({ id, type }) => !isCash.has(id) && type !== 'revenue' && type !== 'expense' && moved.get(id))
    .map(({ id, code, name }) => ({ key: code, label: name, amount: moved.get(id) ?? 0 }))
  // The accounts that a branch shares move for the others too.
  const others = net_change - net_profit - sum(lines, (line) => line.amount)
  const bridge = [...lines, ...(others ? [{ key: 'others', label: 'نقد الفروع الأخرى', amount: others }] : [])]
  // The summary names the three biggest lines whatever their sign; sorting a copy keeps the bridge
  // itself in the order of the accounts.
  const largest = bridge.toSorted((a, b) => Math.abs(b.amount) - Math.abs(a.amount)).slice(0, 3)
  return {
    position: {
      assets,
      liabilities,
      total_assets,
      total_liabilities,
      equity: total_assets - total_liabilities,
      balanced: true,
      note: 'الأرصدة الحالية حسب القيود المحاسبية.',
    },
    profit: {
      net_revenue: statement.net_revenue,
      cogs: statement.cogs,
      gross_profit: statement.gross_profit,
      operating_expenses: statement.operating_expenses,
      other_expenses: statement.other_expenses,
      net_profit,
    },
    bridge,
    cash: { opening, net_change, closing },
    went_to: Object.fromEntries(bridge.map((line) => [line.key, line.amount])),
    summary: [
      `${net_profit >= 0 ? 'ربحت' : 'خسرت'} الشركة ${dinars(Math.abs(net_profit))} في هذه الفترة.`,
      `${net_change >= 0 ? 'زاد' : 'نقص'} النقد ${dinars(Math.abs(net_change))}.`,
      ...largest.map((line) => `${line.label}: ${dinars(line.amount)}`),
    ],
  }
}
