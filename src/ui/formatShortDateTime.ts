import { formatTime, parseDisplayTime } from '../format'

const dayMonthFormat = new Intl.DateTimeFormat('en-GB', { day: '2-digit', month: '2-digit', timeZone: 'Asia/Baghdad' })

/** The short date and time of table cells, in Baghdad: "05/03 11:13 ص". A plain date gives its day and month. */
export function formatShortDateTime(text: string): string {
  const [, month, day] = /^\d{4}-(\d{2})-(\d{2})$/.exec(text) ?? []
  if (day) return `${day}/${month}`
  const instant = /^\d{4}-\d{2}-\d{2}[T ]\d{2}:\d{2}/.test(text) ? parseDisplayTime(text) : null
  return instant ? `${dayMonthFormat.format(instant)} ${formatTime(instant)}` : text
}
