import { addDays } from '../../../shared/baghdadTime'
import { addMonths, businessDate } from '../company/time'
import type { Call } from '../http/call'
import { invalid } from '../http/refusal'

/** Both days are part of it. */
export interface Range {
  from: string
  to: string
}

/** What a report is about. */
export interface Scope extends Range {
  branchId: number | null
  employeeId: number | null
}

const monthEnd = (day: string) => addDays(addMonths(`${day.slice(0, 7)}-01`, 1), -1)

export function rangeOf(period: string, today: string, typed: Range): Range {
  const month = `${today.slice(0, 7)}-01`
  switch (period) {
    case 'today':
      return { from: today, to: today }
    case 'yesterday':
      return { from: addDays(today, -1), to: addDays(today, -1) }
    case 'this_week':
      // The week begins on Saturday.
      return { from: addDays(today, -((new Date(today).getUTCDay() + 1) % 7)), to: today }
    case 'this_year':
      return { from: `${today.slice(0, 4)}-01-01`, to: today }
    case 'last_month':
      return { from: addMonths(month, -1), to: monthEnd(addMonths(month, -1)) }
    case 'custom':
      if (!typed.from || !typed.to || typed.to < typed.from) throw invalid('حدد بداية الفترة ونهايتها.')
      return typed
    default:
      return { from: month, to: today }
  }
}

const periodOf = (call: Call) => call.query.text('period') || 'this_month'

export function scopeOf(call: Call): Scope {
  const { company, query } = call
  const typed = { from: query.text('date_from'), to: query.text('date_to') }
  return {
    ...rangeOf(periodOf(call), businessDate(company.now()), typed),
    branchId: call.branchId ?? (query.number('branch_id') || null),
    employeeId: query.number('employee_id') || null,
  }
}

export const echo = (call: Call, { from, to, branchId, employeeId }: Scope) => ({
  period: periodOf(call),
  date_from: from,
  date_to: to,
  branch_id: branchId,
  employee_id: employeeId,
})

/** As many days, just before. */
export function before<Kind extends Range>(range: Kind): Kind {
  const days = (Date.parse(range.to) - Date.parse(range.from)) / 86_400_000 + 1
  return { ...range, from: addDays(range.from, -days), to: addDays(range.from, -1) }
}

export const aYearBefore = <Kind extends Range>(range: Kind): Kind => ({
  ...range,
  from: addMonths(range.from, -12),
  to: addMonths(range.to, -12),
})

export const isIn = ({ from, to }: Range, day: string) => day >= from && day <= to

/** By how many percent a figure changed; null when there was nothing before. */
export const changePct = (now: number, then: number) =>
  then ? Math.round(((now - then) / Math.abs(then)) * 1_000) / 10 : null
export const percentOf = (part: number, whole: number) => (whole ? Math.round((part / whole) * 1_000) / 10 : null)

/** The key under which a day stands in a series: the day, the first of its week, its month or its year. */
export function seriesKey(day: string, grain: string) {
  if (grain === 'year') return day.slice(0, 4)
  if (grain === 'month') return day.slice(0, 7)
  if (grain === 'week') return addDays(day, -((new Date(day).getUTCDay() + 1) % 7))
  return day
}
