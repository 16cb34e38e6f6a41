import type { ExpenseDraft, ExpenseFilter, ExpenseRecord, ExpenseTab } from '../../../api/kestav/expenses'
import type { Tone } from '../../../ui/tones'

export const ExpenseTabs: { id: ExpenseTab; label: string }[] = [
  { id: 'all', label: 'الكل' },
  { id: 'posted', label: 'مخصومة' },
  { id: 'scheduled', label: 'مجدولة' },
]

export const ExpenseStates: Record<ExpenseRecord['status'], { label: string; tone: Tone }> = {
  posted: { label: 'مخصوم', tone: 'success' },
  scheduled: { label: 'مجدول', tone: 'warning' },
}

export const ExpenseSorts: { value: ExpenseFilter['sort']; label: string }[] = [
  { value: 'date', label: 'الأحدث' },
  { value: 'oldest', label: 'الأقدم' },
  { value: 'amount', label: 'الأعلى مبلغاً' },
]

export const RepeatUnits: { value: ExpenseDraft['repeat_unit']; label: string }[] = [
  { value: 'days', label: 'يوم' },
  { value: 'weeks', label: 'أسبوع' },
  { value: 'months', label: 'شهر' },
  { value: 'years', label: 'سنة' },
]
