import { z } from 'zod'
import { get, post } from './calls'
import { rowsPage, successEnvelope } from './schemas'

const EXPENSE_TABS = ['all', 'posted', 'scheduled'] as const
export type ExpenseTab = (typeof EXPENSE_TABS)[number]

const expenseCategory = z.object({
  key: z.string(),
  label: z.string(),
  icon: z.string().nullish(),
  builtin: z.boolean().optional(),
})
export type ExpenseCategory = z.infer<typeof expenseCategory>

const expensesMeta = successEnvelope({
  categories: z.array(expenseCategory),
  treasury_accounts: z.array(
    z.object({
      id: z.int(),
      name: z.string(),
      type: z.string(),
      is_default: z.boolean(),
      branch_name: z.string().nullish(),
    }),
  ),
  /** The server's business date, YYYY-MM-DD. */
  today: z.string(),
})
export type ExpensesMeta = z.infer<typeof expensesMeta>

const expenseRecord = z.object({
  id: z.int(),
  title: z.string(),
  category: z.string().nullable(),
  category_key: z.string(),
  category_label: z.string(),
  category_icon: z.string(),
  amount: z.number(),
  note: z.string(),
  base_note: z.string(),
  expense_date: z.string().nullable(),
  post_time: z.string(),
  treasury_account_id: z.int().nullable(),
  treasury_account_name: z.string(),
  cash_posted: z.boolean(),
  status: z.enum(['posted', 'scheduled']),
  /** The place in a recurring series, counted from 1. */
  repeat_index: z.int().nullable(),
  repeat_total: z.int().nullable(),
  repeat_series_id: z.string().nullable(),
  is_payroll: z.boolean(),
  created_at: z.string(),
})
export type ExpenseRecord = z.infer<typeof expenseRecord>

const expensesPage = rowsPage(expenseRecord).extend({
  success: z.literal(true),
  counts: z.object({ all: z.int(), posted: z.int(), scheduled: z.int() }),
  summary: z.object({
    today_total: z.number(),
    month_total: z.number(),
    year_total: z.number(),
    scheduled_total: z.number(),
    scheduled_count: z.int(),
    filtered_total: z.number(),
  }),
  by_category: z.array(
    z.object({ key: z.string(), label: z.string(), icon: z.string(), amount: z.number(), count: z.int() }),
  ),
})
export type ExpensesPage = z.infer<typeof expensesPage>

const expenseCreateResult = successEnvelope({
  message: z.string(),
  ids: z.array(z.int()),
  count: z.int(),
  posted_count: z.int(),
  scheduled_count: z.int(),
  amount_withdrawn: z.number(),
})

export type ExpenseFilter = {
  tab: ExpenseTab
  search: string
  /** A category's key; empty for all. */
  category: string
  treasuryAccountId?: number | null
  /** YYYY-MM-DD, or empty. */
  dateFrom: string
  dateTo: string
  /** Newest first, oldest first, highest amount first. */
  sort: 'date' | 'oldest' | 'amount'
  page: number
  pageSize: number
}

export type ExpenseDraft = {
  title: string
  category: string
  amount: number
  expense_date: string
  /** hh:mm, or empty. */
  expense_time: string
  treasury_account_id?: number | null
  note: string
  repeat_enabled: boolean
  repeat_interval: number
  repeat_unit: 'days' | 'weeks' | 'months' | 'years'
  repeat_count: number
}

export const expenses = {
  meta: () => get('/expenses/api/meta', expensesMeta),

  list: ({ tab, search, category, treasuryAccountId, dateFrom, dateTo, sort, page, pageSize }: ExpenseFilter) =>
    get('/expenses/api/page', expensesPage, {
      tab,
      search: search.trim(),
      category,
      treasury_account_id: treasuryAccountId ?? '',
      date_from: dateFrom,
      date_to: dateTo,
      sort,
      page,
      page_size: pageSize,
    }),

  create: (draft: ExpenseDraft) =>
    post(
      '/expenses/api/create',
      expenseCreateResult,
      { ...draft, title: draft.title.trim(), treasury_account_id: draft.treasury_account_id ?? '' },
      { timeoutMs: 30_000 },
    ),

  remove: (id: number) => post(`/expenses/delete/${id}`, successEnvelope({ message: z.string().optional() })),

  addCategory: (name: string, icon: string) =>
    post('/expenses/categories/add', successEnvelope({ category: expenseCategory }), { name: name.trim(), icon }),
}
