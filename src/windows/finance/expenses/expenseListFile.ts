import type { ExpenseRecord } from '../../../api/kestav/expenses'
import { downloadCsv } from '../../../ui/downloadFile'
import { csvText } from '../../../ui/lists/csvText'
import { ExpenseStates } from './expenseWords'

const HEADER = ['التاريخ', 'الساعة', 'المصروف', 'الفئة', 'المبلغ', 'الحساب', 'الحالة', 'ملاحظة']

const expenseListText = (rows: readonly ExpenseRecord[]): string =>
  csvText([
    HEADER,
    ...rows.map(({ status, ...row }) => [
      ...[row.expense_date, row.post_time, row.title, row.category_label, row.amount],
      ...[row.treasury_account_name, ExpenseStates[status].label, row.base_note],
    ]),
  ])

export const exportExpensesCsv = (rows: readonly ExpenseRecord[]): void =>
  downloadCsv('KESTAV-expenses.csv', expenseListText(rows))
