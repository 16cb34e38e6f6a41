export type PlannedInstalment = { date: string; total: number }

const MAX_INSTALMENTS = 240
const DAY_MS = 24 * 60 * 60_000

/** Divides an amount of whole dinars; the last instalment takes the remainder. Nothing when it can't be done. */
export function generateInstalmentSchedule(
  total: number,
  count: number,
  firstDueDate: string,
  interval: 'weekly' | 'monthly',
): PlannedInstalment[] {
  const isCount = Number.isInteger(count) && count >= 1 && count <= MAX_INSTALMENTS
  const first = firstDayOf(firstDueDate)
  if (!isCount || !(total >= count) || !first) return []
  const share = Math.floor(total / count)
  const instalments = Array.from({ length: count }, (_, index) => ({
    date: dayText(interval === 'weekly' ? new Date(first.getTime() + 7 * index * DAY_MS) : monthsAfter(first, index)),
    total: index < count - 1 ? share : total - share * (count - 1),
  }))
  return instalments.every(({ date }) => /^\d{4}-\d{2}-\d{2}$/.test(date)) ? instalments : []
}

const dayText = (date: Date) => date.toISOString().slice(0, date.toISOString().indexOf('T'))

/** Not by `Date.UTC`, which takes the year 25 for 1925. */
function dayOf(year: number, month: number, day: number) {
  const date = new Date(0)
  date.setUTCFullYear(year, month, day)
  return date
}

function firstDayOf(text: string): Date | null {
  const [, year = 0, month = 0, day = 0] = /^(\d{4})-(\d{2})-(\d{2})$/.exec(text)?.map(Number) ?? []
  const date = dayOf(year, month - 1, day)
  return year >= 1 && dayText(date) === text ? date : null
}

/** On the first date's day, or on the last day of a shorter month. */
function monthsAfter(first: Date, months: number) {
  const [year, month] = [first.getUTCFullYear(), first.getUTCMonth() + months]
  const lastDay = dayOf(year, month + 1, 0).getUTCDate()
  return dayOf(year, month, Math.min(first.getUTCDate(), lastDay))
}
