import type { SupplierTab } from '../../../api/kestav/suppliers'
import type { Tone } from '../../../ui/tones'

export const SupplierBalanceTabLabels: Record<SupplierTab, string> = {
  all: 'الكل',
  debt: 'له مستحقات',
  credit: 'لنا رصيد',
  settled: 'بدون رصيد',
}

type BalanceWords = {
  /** Under the figure in the list. */
  word: string
  className: string
  pill: { label: string; tone: Tone }
}

/** What a supplier's balance says: above zero the company owes him, below zero he holds its credit. */
export function balanceWords(remaining: number): BalanceWords {
  if (remaining > 0) return { word: 'مستحق له', className: 'k-bad', pill: { label: 'له مستحقات', tone: 'warning' } }
  if (remaining < 0)
    return { word: 'لنا عنده', className: 'text-violet-strong', pill: { label: 'لنا رصيد', tone: 'violet' } }
  return { word: '', className: 'k-good', pill: { label: 'الحساب مسدد', tone: 'success' } }
}
