import { baghdadToday } from '../../shared/baghdadTime'
import { formatTime, parseDisplayTime } from '../format'

/** The short date and time of table cells, in Baghdad: "05/03 11:13 ص". A plain date gives its day and month. */
export function formatShortDateTime(text: string): string {
  if (/^\d{4}-\d{2}-\d{2}$/.test(text)) return dayAndMonth(text)
  const instant = /^\d{4}-\d{2}-\d{2}[T ]\d{2}:\d{2}/.test(text) ? parseDisplayTime(text) : null
  return instant ? `${dayAndMonth(baghdadToday(instant))} ${formatTime(instant)}` : text
}

const dayAndMonth = (date: string) => `${date.slice(8)}/${date.slice(5, 7)}`
