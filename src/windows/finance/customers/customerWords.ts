import { baghdadToday } from '../../../../shared/baghdadTime'
import type { CustomerTab } from '../../../api/kestav/customers'
import { parseDisplayTime } from '../../../format'
import type { Tone } from '../../../ui/tones'

export const CustomerListFilters: { id: CustomerTab; label: string }[] = [
  { id: 'all', label: 'كل العملاء' },
  { id: 'debt', label: 'عليهم مستحقات' },
  { id: 'overdue', label: 'أقساط متأخرة' },
  { id: 'settled', label: 'بدون دين' },
]

export const InstalmentStates: Readonly<Partial<Record<string, { label: string; tone: Tone }>>> = {
  paid: { label: 'مسدد', tone: 'success' },
  overdue: { label: 'متأخر', tone: 'warning' },
  partial: { label: 'جزئي', tone: 'violet' },
  pending: { label: 'قادم', tone: 'neutral' },
}

/** A plain date as it stands; of a moment, its day in Baghdad: "02/03/2025". */
export function formatCustomerDate(value: string | null): string {
  if (!value) return 'غير محدد'
  const moment = value.length === 10 ? null : parseDisplayTime(value)
  return moment ? baghdadToday(moment).split('-').reverse().join('/') : value
}
