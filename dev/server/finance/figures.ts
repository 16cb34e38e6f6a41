/*
 * Works out each asset and liability twice, once from the company's records and once from the
 * journal. figures gathers stock, debts, advances, loans and treasury accounts into rows with a
 * target and a current value, and differences keeps only the rows where the two disagree. Nothing
 * is changed here, so both can be called at any time.
 */
import type { Account } from '../company/books'
import type { Company } from '../company/company'
import { sum } from '../company/lists'
import { quantityOf } from '../company/products'
import { supplierBalance } from '../company/purchasing'
import { owedOn, planPaid, planTotal } from '../company/sales'
import { openTransfers } from '../inventory/stockOperations'
import { valueSetAside } from '../sales/deviceStock'
import { type Loan, loansOf, remainingParts } from './loans'
import { supplierAdvances } from './parties'

interface Figure {
  key: string
  name: string
  type: 'asset' | 'liability'
  /** What the records add up to. */
  target: number
  /** What the journal says. */
  current: number
  account_ids: number[]
  /**
   * Set only on treasury rows; measure finds the row of a counted account by it.
   */
  treasury_account_id?: number
  treasury_type?: string
}

/** What the company has and owes, from its records and beside it from its journal. */
export function figures(company: Company): Figure[] {
  const { books } = company
  const figure = (key: string, name: string, type: Figure['type'], account: Account, target: number): Figure => {
    const { id, balance } = books.account(account)
    // Liabilities are held as credits and so are negative. Turning the sign makes a payables
    // balance of -700 comparable with recorded debts of 700.
    return { key, name, type, target, current: type === 'asset' ? balance : 0 - balance, account_ids: [id] }
  }
  // Counts only the principal still open on active loans, so a loan with any other status adds
  // nothing.
  const loans = (direction: Loan['direction']) =>
    sum(
      loansOf(company).rows.filter((loan) => loan.direction === direction && loan.status === 'active'),
      (loan) => remainingParts(loan).principal,
    )
  // Only plans without an invoice add a debt of their own. What is owed under the others has to
  // come in through the orders, or it would be counted twice.
  const debts = company.plans.rows.filter((plan) => plan.invoice_id === null)
  const owed = sum(company.orders.rows, owedOn) + sum(debts, (plan) => planTotal(plan) - planPaid(plan))
  // Goods in open transfers and those set aside are added to the products at hand. With 4 pieces
  // bought at 250, a transfer worth 200 and 50 set aside, the stock is 1000 + 200 + 50 = 1250.
  const stock =
    sum(company.products.rows, (product) => quantityOf(product, null) * product.buy_price) +
    sum(openTransfers(company), (transfer) => transfer.value) +
    valueSetAside(company)
  // Treasury accounts, fixed assets and accrued expenses take their target from the journal as
  // well, so their rows can't reveal a gap between records and journal.
  return [
    ...books.treasury.rows.map((account) => ({
      ...figure(
        `treasury:${account.id}`,
        account.name,
        'asset',
        { treasury: account.id },
        books.balance({ treasury: account.id }),
      ),
      treasury_account_id: account.id,
      treasury_type: account.type,
    })),
    figure('inventory', 'المخزون', 'asset', 'inventory', stock),
    figure('receivable', 'ذمم العملاء', 'asset', 'receivables', owed),
    figure(
      'supplier_advance',
      'دفعات مقدمة للموردين',
      'asset',
      'supplier_advances',
      sum(supplierAdvances(company).values(), Number),
    ),
    figure('employee_advance', 'سلف الموظفين', 'asset', 'employee_advances', loans('employee')),
    figure('loan_granted', 'قروض ممنوحة', 'asset', 'loans_granted', loans('lent')),
    figure('fixed_assets', 'الأصول الثابتة', 'asset', 'fixed_assets', books.balance('fixed_assets')),
    figure(
      'payable',
      'ذمم الموردين',
      'liability',
      'payables',
      sum(company.suppliers.rows, (supplier) => supplierBalance(company, supplier)),
    ),
    figure(
      'customer_advance',
      'دفعات مقدمة من العملاء',
      'liability',
      'customer_advances',
      sum(company.customers.rows, (customer) => customer.advance),
    ),
    figure('loan_received', 'قروض مستلمة', 'liability', 'loans_received', loans('borrowed')),
    figure('accrued_expenses', 'مصاريف مستحقة', 'liability', 'accrued_expenses', books.balance('accrued_expenses')),
  ]
}

/**
 * Where records and journal disagree, as `[recorded, booked]` by name; nothing when all is well. For tests: a write that
 * moves goods, money or debts has to keep this empty.
 */
export function differences(company: Company) {
  const rows = figures(company).map(({ name, target, current }) => [name, [target, current]] as const)
  // Each entry debits one account and credits another with the same amount, so all balances
  // together have to come to 0.
  const balance = sum(company.books.accounts.rows, (account) => account.balance)
  // Stock recorded at 1000 but booked at 900 stays as [1000, 900], while equal pairs drop out.
  return Object.fromEntries([...rows, ['debits and credits', [balance, 0]] as const].filter(([, [a, b]]) => a !== b))
}
