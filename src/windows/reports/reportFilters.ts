import type { ReportFilter, ReportPeriod } from '../../api/kestav/reports'
import { todayLocalDate } from '../../today'

export const PERIOD_LABELS: Record<ReportPeriod, string> = {
  today: 'اليوم',
  yesterday: 'أمس',
  this_week: 'هذا الأسبوع',
  this_month: 'هذا الشهر',
  last_month: 'الشهر السابق',
  this_year: 'هذه السنة',
  custom: 'فترة مخصصة',
}

/** This month so far, of all branches and employees. */
export function defaultReportFilters(): ReportFilter {
  const today = todayLocalDate()
  return { period: 'this_month', dateFrom: `${today.slice(0, 7)}-01`, dateTo: today }
}
