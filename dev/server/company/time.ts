import { baghdadClock, baghdadToday, clockIn, baghdadMoment as momentShown } from '../../../shared/baghdadTime'
import type { TimeFormat } from '../../../shared/session'

/** The form in which this server sends and keeps every moment: UTC, whole seconds, with its zone. */
export const timestamp = (moment: Date | number) => `${new Date(moment).toISOString().slice(0, 19)}Z`

/** The company's calendar day (YYYY-MM-DD) at a moment. */
export const businessDate = (moment: Date | number | string) => baghdadToday(moment)

/** Day and time as the company reads them: by the clock in Baghdad, in its 12- or 24-hour form. */
export const momentText = (moment: Date | number | string, format: TimeFormat) =>
  `${baghdadToday(moment)} ${clockIn(format, baghdadClock(moment))}`

/** A month (YYYY-MM) by its name: among Arabic words its digits would change places. */
export const monthText = (month: string) =>
  new Date(`${month}-01`).toLocaleDateString('ar-IQ-u-nu-latn', { month: 'long', year: 'numeric', timeZone: 'UTC' })

/** The moment at which the clock in Baghdad shows this day and time. */
export const baghdadMoment = (date: string, time = '00:00') => timestamp(momentShown(`${date}T${time}`))

/** The same day of a later month; the 31st becomes the last day of a shorter one. */
export function addMonths(date: string, months: number) {
  const [year = 0, month = 1, day = 1] = date.split('-').map(Number)
  const lastDay = new Date(Date.UTC(year, month + months, 0)).getUTCDate()
  return new Date(Date.UTC(year, month - 1 + months, Math.min(day, lastDay))).toISOString().slice(0, 10)
}
