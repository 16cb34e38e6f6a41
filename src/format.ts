import { baghdadClock, baghdadToday, clockIn } from '../shared/baghdadTime'
import { TimeFormatStore } from './state/timeFormat'

const numbers = new Intl.NumberFormat('en-US', { maximumFractionDigits: 3 })
export const formatNumber = (value: number): string => numbers.format(value)

const ISO_TIME = /^(\d{4}-\d{2}-\d{2})(?:[T ](\d{2}:\d{2}(?::\d{2}(?:\.\d+)?)?)(z|[+-]\d{2}:?\d{2})?)?$/i

type DisplayTime = string | number | Date

/**
 * A server time as a date: ISO texts, or epoch milliseconds. A text without a zone is read as UTC. Null for anything
 * else: the platform's own parser would make a date of "فرع 12".
 */
export function parseDisplayTime(value: DisplayTime): Date | null {
  const date = typeof value === 'string' ? parseIsoTime(value) : new Date(value)
  return date && !Number.isNaN(date.getTime()) ? date : null
}

function parseIsoTime(text: string): Date | null {
  const parts = ISO_TIME.exec(text)
  if (!parts) return null
  const [, date, time = '00:00', zone = 'Z'] = parts
  return new Date(`${date}T${time}${zone.toUpperCase().replace(/^([+-]\d{2})(\d{2})$/, '$1:$2')}`)
}

/** In the company's 12- or 24-hour form. */
const clockText = (clock: string): string => clockIn(TimeFormatStore.getState().format, clock)

/** The clock time in Baghdad. */
export function formatTime(value: DisplayTime): string {
  const date = parseDisplayTime(value)
  return date ? clockText(baghdadClock(date)) : String(value)
}

/** Date and clock time in Baghdad; a plain date or any other text stays as it is. */
export function formatDateTime(value: DisplayTime | null | undefined): string {
  if (value === null || value === undefined || value === '') return '—'
  if (typeof value === 'string' && !/^\d{4}-\d{2}-\d{2}[T ]\d{2}:\d{2}/.test(value)) return value
  const instant = parseDisplayTime(value)
  return instant ? `${baghdadToday(instant)} ${clockText(baghdadClock(instant))}` : String(value)
}

/** A wall-clock text "HH:MM" or "HH:MM:SS" in the company's form, without any change of zone. */
export function formatClock(text: string): string {
  const [, hour, minute] = /^(\d{2}):(\d{2})(?::\d{2})?$/.exec(text) ?? []
  if (hour === undefined || minute === undefined || Number(hour) > 23 || Number(minute) > 59) return text
  return clockText(`${hour}:${minute}`)
}
