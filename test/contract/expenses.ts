import { expect } from 'vitest'
import { expenses } from '../../src/api/kestav/expenses'
import type { Contract } from './world'

const expense = {
  title: 'إيجار',
  category: 'rent',
  amount: 100_000,
  expense_time: '',
  treasury_account_id: 1,
  note: '',
  repeat_enabled: false,
  repeat_interval: 1,
  repeat_unit: 'months' as const,
  repeat_count: 12,
}
const everything = { search: '', category: '', dateFrom: '', dateTo: '', sort: 'date' as const, page: 1, pageSize: 25 }

export const expensesContract: Contract<typeof expenses> = {
  async meta({ signIn }) {
    const { treasury_accounts, categories } = await expenses.meta()
    expect(treasury_accounts.find((account) => account.is_default)?.name).toBe('صندوق الكرادة')
    expect(categories.length).toBeGreaterThan(5)
    await signIn('ali.h')
    await expect(expenses.meta()).rejects.toMatchObject({ kind: 'forbidden' })
  },
  async list() {
    const all = await expenses.list({ ...everything, tab: 'all' })
    const rent = await expenses.list({ ...everything, tab: 'posted', category: 'rent', sort: 'amount' })
    expect(all.counts.all).toBe(all.counts.posted + all.counts.scheduled)
    expect(rent.rows.every((row) => row.category_key === 'rent' && row.cash_posted)).toBe(true)
    expect(rent.by_category).toHaveLength(1)
  },
  async create({ company }) {
    const { today } = await expenses.meta()
    const before = company.books.balance({ treasury: 1 })
    const made = await expenses.create({ ...expense, expense_date: today, repeat_enabled: true })
    expect(made).toMatchObject({ count: 12, posted_count: 1, amount_withdrawn: 100_000 })
    expect(company.books.balance({ treasury: 1 })).toBe(before - 100_000)
    const costly = { ...expense, amount: 9e12, expense_date: today }
    await expect(expenses.create(costly)).rejects.toMatchObject({ kind: 'conflict' })
  },
  async remove({ company }) {
    const { today } = await expenses.meta()
    const before = company.books.balance({ treasury: 1 })
    const { ids } = await expenses.create({ ...expense, expense_date: today })
    await expenses.remove(ids[0] ?? 0)
    expect(company.books.balance({ treasury: 1 })).toBe(before)
    await expect(expenses.remove(ids[0] ?? 0)).rejects.toMatchObject({ kind: 'not_found' })
  },
  async addCategory() {
    const { category } = await expenses.addCategory(' تأمين ', '')
    expect(category.label).toBe('تأمين')
    expect((await expenses.meta()).categories).toContainEqual(category)
  },
}
