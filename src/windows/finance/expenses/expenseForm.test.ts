import { expect, test } from 'vitest'
import { accountLabel, emptyExpense, expenseOutcome, expenseProblem } from './expenseForm'

const account = { id: 3, name: 'الحساب المصرفي', type: 'bank', is_default: true, branch_name: 'مشترك' }
const today = '2026-03-01'
const empty = emptyExpense({ success: true, categories: [], treasury_accounts: [account], today })

test('an expense says first what is missing first', () => {
  expect(expenseProblem({ ...empty, title: '  ' })).toBe('اكتب عنوان المصروف')
  expect(expenseProblem({ ...empty, title: 'إيجار' })).toBe('أدخل مبلغ المصروف')
  expect(expenseProblem({ ...empty, title: 'إيجار', amount: 1, expense_date: '' })).toBe('اختر التاريخ')
  expect(expenseProblem({ ...empty, title: 'إيجار', amount: 1 })).toBeNull()
})

test.each([
  ['today', {}, 'فور الحفظ'],
  ['tomorrow', { expense_date: '2026-03-02' }, 'قبل موعده'],
  ['at an hour', { expense_time: '09:00' }, 'قبل موعده'],
  ['each month of a year', { repeat_enabled: true }, '12 مصروف بقيمة 1,500 د.ع لكل منها — المجموع 18,000 د.ع'],
])('an expense %s tells what it does to the account', (_, edit, told) => {
  expect(expenseOutcome({ ...empty, amount: 1500, ...edit }, today)).toContain(told)
})

test('an account tells its kind, and its branch when it has one of its own', () => {
  expect(accountLabel(account)).toBe('الحساب المصرفي (مصرف)')
  expect(accountLabel({ ...account, type: 'cash', branch_name: 'الكرادة' })).toBe('الحساب المصرفي — الكرادة')
})
