/*
 * Serves the expenses window: its form data, a filtered page with totals, and the creation and
 * deletion of expenses and the addition of categories. create turns one request into one expense
 * or a whole series, posts the members that are already due and leaves the others scheduled. Only
 * posted expenses count as spent, while scheduled ones are totalled apart. Expenses that belong to
 * payroll, another document or a voucher can be listed here but have to be undone where they came
 * from.
 */
import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { addDays } from '../../../shared/baghdadTime'
import type { Company } from '../company/company'
import { groupBy, rowsPage, search, sum } from '../company/lists'
import type { Expense } from '../company/records'
import { dueMoment, postExpense } from '../company/spending'
import { addMonths, businessDate, timestamp } from '../company/time'
import type { Call } from '../http/call'
import { amount, date, flag, number, optionalId, requiredText, text } from '../http/input'
import { conflict, invalid } from '../http/refusal'
import type { Group } from '../http/router'
import { accountsInScope } from './accounts'

export const expenses: Group = {
  success: {
    'GET /expenses/api/meta': ['view_expenses', meta],
    'GET /expenses/api/page': ['view_expenses', list],
    'POST /expenses/api/create': ['view_expenses', create],
    'POST /expenses/delete/{id}': ['view_expenses', remove],
    'POST /expenses/categories/add': ['view_expenses', addCategory],
  },
}

/**
 * Offers only the accounts in the caller's scope. An account whose branch is not found is labelled
 * as shared.
 */
function meta(call: Call) {
  const { company } = call
  return {
    categories: company.expenseCategories,
    treasury_accounts: accountsInScope(call).map(({ id, name, type, is_default, branch_id }) => ({
      id,
      name,
      type,
      is_default,
      branch_name: company.branches.find(branch_id)?.name ?? 'مشترك',
    })),
    today: businessDate(company.now()),
  }
}

/** What was spent on this day, in its month and in its year. */
function spentUntil(expenses: readonly Expense[], today: string) {
  // The totals are nested: an expense of today also counts for its month and its year.
  const spent = { today_total: 0, month_total: 0, year_total: 0 }
  for (const { status, expense_date, amount } of expenses) {
    // Dates are texts with the year first, so a prefix selects the period. For 2025-03-14, four
    // characters give 2025 and seven give 2025-03.
    if (status !== 'posted' || !expense_date.startsWith(today.slice(0, 4))) continue
    spent.year_total += amount
    if (expense_date.startsWith(today.slice(0, 7))) spent.month_total += amount
    if (expense_date === today) spent.today_total += amount
  }
  return spent
}

/**
 * An unknown key keeps its own value and gets a general label, so an expense stays visible when
 * its category is not in the list.
 */
const categoryOf = (company: Company, category: Expense['category']) =>
  company.expenseCategories.find(({ key }) => key === category) ?? { key: category, label: 'أخرى', icon: null }

function show(company: Company, expense: Expense) {
  const { key, label, icon } = categoryOf(company, expense.category)
  // Members of a series show their place after the note, such as "rent · 3/12". base_note keeps
  // the text as it was entered.
  const { series } = expense
  return {
    id: expense.id,
    title: expense.title,
    category: expense.category,
    category_key: key,
    category_label: label,
    category_icon: icon ?? '',
    amount: expense.amount,
    note: series ? [expense.note, `${series.index}/${series.total}`].filter(Boolean).join(' · ') : expense.note,
    base_note: expense.note,
    expense_date: expense.expense_date,
    post_time: expense.post_time,
    treasury_account_id: expense.treasury_account_id,
    treasury_account_name: company.books.treasury.find(expense.treasury_account_id)?.name ?? '',
    cash_posted: expense.status === 'posted',
    status: expense.status,
    repeat_index: series?.index ?? null,
    repeat_total: series?.total ?? null,
    repeat_series_id: series?.id ?? null,
    is_payroll: expense.is_payroll,
    created_at: expense.created_at,
  }
}

/**
 * The keys are the values of the sort parameter; list falls back to date for an unknown one.
 */
const orders = {
  date: { by: (expense: Expense) => expense.expense_date, descending: true },
  oldest: { by: (expense: Expense) => expense.expense_date },
  amount: { by: (expense: Expense) => expense.amount, descending: true },
}

function list(call: Call) {
  const { company, query } = call
  const [from, to, category, account] = ['date_from', 'date_to', 'category', 'treasury_account_id'].map((name) =>
    query.text(name),
  ) as [string, string, string, string]
  // What the caller may see, before any filter. The spent and scheduled totals use this list, so
  // they stay the same while the user searches.
  const visible = company.expenses.rows.filter((expense) => call.sees(expense.branch_id))
  // An empty filter lets everything through. Both date limits are inclusive, and comparing them as
  // text works because the year comes first.
  const filtered = search(visible, query.text('search'), ({ title, note }) => `${title} ${note}`).filter(
    (expense) =>
      (!from || expense.expense_date >= from) &&
      (!to || expense.expense_date <= to) &&
      (!category || expense.category === category) &&
      (!account || expense.treasury_account_id === Number(account)),
  )
  const withStatus = (rows: Expense[], status: string) => rows.filter((expense) => expense.status === status)
  const tab = query.text('tab')
  // The tab narrows the rows, the filtered total and the categories, but not the counts, so each
  // tab keeps its number whichever one is open. An unknown tab shows both statuses.
  const shown = tab === 'posted' || tab === 'scheduled' ? withStatus(filtered, tab) : filtered

  const total = (rows: Expense[]) => sum(rows, (expense) => expense.amount)
  const scheduled = withStatus(visible, 'scheduled')
  return {
    ...rowsPage(query, shown, {
      order: orders[query.text('sort') as keyof typeof orders] ?? orders.date,
      show: (expense) => show(company, expense),
    }),
    counts: {
      all: filtered.length,
      posted: withStatus(filtered, 'posted').length,
      scheduled: withStatus(filtered, 'scheduled').length,
    },
    summary: {
      ...spentUntil(visible, businessDate(company.now())),
      scheduled_total: total(scheduled),
      scheduled_count: scheduled.length,
      filtered_total: total(shown),
    },
    by_category: [...groupBy(shown, (expense) => expense.category)]
      .map(([category, rows]) => {
        // Grouping uses the stored key, and the label is looked up only now.
        const { key, label, icon } = categoryOf(company, category)
        return { key, label, icon: icon ?? '', amount: total(rows), count: rows.length }
      })
      .sort((a, b) => b.amount - a.amount),
  }
}

/**
 * The time is either empty or a 24-hour time from 00:00 to 23:59. repeat_count includes the first
 * expense, hence its minimum of 2, and its maximum limits how many records one request can create.
 */
const draft = z.object({
  title: requiredText('اكتب عنوان المصروف').pipe(z.string().max(150)),
  category: text,
  amount,
  expense_date: date,
  expense_time: z.union([z.literal(''), z.string().regex(/^([01]\d|2[0-3]):[0-5]\d$/, 'ساعة الصرف غير صحيحة.')]),
  treasury_account_id: optionalId,
  note: text,
  repeat_enabled: flag,
  repeat_interval: number.pipe(z.int().min(1).max(365)),
  repeat_unit: z.enum(['days', 'weeks', 'months', 'years']),
  repeat_count: number.pipe(z.int().min(2).max(366)),
})

function dateInSeries({ expense_date, repeat_interval, repeat_unit }: z.infer<typeof draft>, index: number) {
  // Every date is counted from the first one and not from the one before, so an adjustment for one
  // month does not carry over to the next. An interval of 2 weeks at index 3 gives 6 steps, or 42
  // days; index 0 gives the first date itself.
  const steps = index * repeat_interval
  if (repeat_unit === 'days' || repeat_unit === 'weeks')
    return addDays(expense_date, steps * (repeat_unit === 'weeks' ? 7 : 1))
  return addMonths(expense_date, steps * (repeat_unit === 'years' ? 12 : 1))
}

function create(call: Call) {
  const { company } = call
  const sent = call.read(draft)
  if (!company.expenseCategories.some(({ key }) => key === sent.category)) throw invalid('اختر فئة المصروف.')
  // Without an account the expense can still be posted, but it stays owed until a voucher pays it.
  const account = sent.treasury_account_id ? company.books.treasury.get(sent.treasury_account_id) : null
  if (account && !call.sees(account.branch_id)) throw invalid('الحساب المالي خارج نطاق عملك.')
  company.books.expectOpen(sent.expense_date)

  const total = sent.repeat_enabled ? sent.repeat_count : 1
  // Read once, so that every member is judged and recorded by the same moment.
  const now = timestamp(company.now())
  const today = businessDate(now)
  const members = Array.from({ length: total }, (_, index) => ({
    expense_date: dateInSeries(sent, index),
    post_time: sent.expense_time,
  }))
  // Members whose moment has come, including those dated in the past, are posted right away; the
  // others wait.
  const due = members.filter((member) => dueMoment(member) <= now)
  // The sum of all due members is checked before the first record is added. Three due members of
  // 200 need 600; checking them one by one could fail after some were already saved.
  if (account) company.books.expectFunds(account.id, due.length * sent.amount)

  const seriesId = randomUUID()
  // Each record starts as scheduled, and postExpense then handles the due ones. The index is
  // stored from 1, so the last member of 12 reads 12/12.
  const made = members.map((member, index) => {
    const expense = company.expenses.add({
      ...member,
      title: sent.title,
      category: sent.category,
      amount: sent.amount,
      note: sent.note,
      treasury_account_id: sent.treasury_account_id,
      branch_id: call.branchFor(account?.branch_id),
      status: 'scheduled',
      series: sent.repeat_enabled ? { id: seriesId, index: index + 1, total } : null,
      is_payroll: false,
      created_at: now,
    })
    // includes compares by identity, which works because due holds the same objects as members. A
    // member from an earlier day is posted at its own moment, one from today at the current time.
    if (due.includes(member)) postExpense(company, expense, member.expense_date < today ? dueMoment(member) : now)
    return expense.id
  })
  const waiting = total - due.length
  // posted_count can be above 0 while amount_withdrawn is 0, because an expense without an account
  // takes no money.
  return {
    message:
      total > 1
        ? `تم تسجيل ${total} مصروف: ${due.length} مخصوم و${waiting} مجدول.`
        : waiting
          ? 'تمت جدولة المصروف.'
          : 'تم حفظ المصروف وخصم المبلغ.',
    ids: made,
    count: total,
    posted_count: due.length,
    scheduled_count: waiting,
    amount_withdrawn: account ? due.length * sent.amount : 0,
  }
}

function remove(call: Call) {
  const { company } = call
  const expense = company.expenses.get(call.id(), 'المصروف غير موجود أو تم حذفه.')
  // These three checks keep an expense from vanishing while the payroll, document or voucher
  // behind it still counts it.
  if (expense.is_payroll) throw conflict('مصروف راتب — يُعالج من الرواتب')
  if (expense.origin) throw conflict(`المصروف جزء من ${expense.origin} ولا يُحذف وحده.`)
  if (expense.voucher_id) throw conflict('المصروف مسجل بسند مالي؛ اعكس السند من الحسابات.')
  // Runs before the reversal, so an expense in a closed period keeps both its entries and its
  // record.
  company.books.expectOpen(expense.expense_date)
  // The entries are found by the type and id of the expense. They are reversed before the record
  // goes, so a refusal leaves both in place.
  company.books.reverse({ type: 'expense', id: expense.id }, `حذف مصروف: ${expense.title}`)
  company.expenses.remove(expense.id)
  return { message: 'تم حذف المصروف.' }
}

function addCategory(call: Call) {
  const { company } = call
  const { name, icon } = call.read(z.object({ name: requiredText('اكتب اسم الفئة.'), icon: text }))
  const existing = company.expenseCategories.find((category) => category.label === name)
  // Adding a name that exists gives back that category instead of a duplicate or an error. The
  // labels have to match exactly.
  if (existing) return { category: existing }
  // The key comes from the length of the list, so it stays unique only while categories are never
  // removed: with 8 of them, the next is custom_9.
  const category = {
    key: `custom_${company.expenseCategories.length + 1}`,
    label: name,
    icon: icon || null,
    builtin: false,
  }
  company.expenseCategories.push(category)
  return { category }
}
