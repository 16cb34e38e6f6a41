import type { Company } from './company'
import type { Expense, ExpenseCategory } from './records'
import { baghdadMoment, businessDate, timestamp } from './time'

export const EXPENSE_CATEGORIES: readonly ExpenseCategory[] = [
  { key: 'salaries', label: 'رواتب', icon: '👥', builtin: true },
  { key: 'rent', label: 'إيجار', icon: '🏠', builtin: true },
  { key: 'electricity', label: 'كهرباء ومولدة', icon: '⚡', builtin: true },
  { key: 'transport', label: 'نقل وتوصيل', icon: '🚚', builtin: true },
  { key: 'internet', label: 'إنترنت واتصالات', icon: '🌐', builtin: true },
  { key: 'maintenance', label: 'صيانة', icon: '🔧', builtin: true },
  { key: 'hospitality', label: 'ضيافة', icon: '☕', builtin: true },
  { key: 'marketing', label: 'إعلانات', icon: '📣', builtin: true },
  { key: 'other', label: 'أخرى', icon: '🧾', builtin: true },
]

/** Takes the expense out of its account. */
export function postExpense(company: Company, expense: Expense, at?: string) {
  company.books.post({
    debit: expense.category === 'salaries' ? 'salaries' : 'expenses',
    credit: expense.treasury_account_id ? { treasury: expense.treasury_account_id } : 'accrued_expenses',
    amount: expense.amount,
    description: expense.title,
    branch_id: expense.branch_id,
    source: { type: 'expense', id: expense.id },
    at,
  })
  expense.status = 'posted'
}

/** The moment from which a scheduled expense may be posted. */
export const dueMoment = ({ expense_date, post_time }: Pick<Expense, 'expense_date' | 'post_time'>) =>
  baghdadMoment(expense_date, post_time || '00:00')

/** Posts the scheduled expenses that have fallen due. One that its account cannot cover waits for money. */
export function postDueExpenses(company: Company) {
  const now = timestamp(company.now())
  const today = businessDate(company.now())
  for (const expense of company.expenses.rows) {
    // Asked before every request: most are told by their day.
    if (expense.status !== 'scheduled' || expense.expense_date > today || dueMoment(expense) > now) continue
    const { treasury_account_id: treasury, amount } = expense
    if (!treasury || company.books.balance({ treasury }) >= amount) postExpense(company, expense)
  }
}
