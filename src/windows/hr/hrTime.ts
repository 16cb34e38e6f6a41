import { baghdadDateTime, baghdadMoment, baghdadToday } from '../../../shared/baghdadTime'
import { parseDisplayTime } from '../../format'

/** This month in Baghdad, YYYY-MM. */
export const hrMonth = (): string => baghdadToday().slice(0, 7)

/** A server time as a date-time field shows it, in Baghdad; what is no time leaves the field empty. */
export function toBaghdadDateTimeInput(time: string | null | undefined): string {
  const at = time ? parseDisplayTime(time) : null
  return at ? baghdadDateTime(at) : ''
}

/** What somebody entered in a date-time field, in Baghdad, as the server wants it. */
export const fromBaghdadDateTimeInput = (value: string): string => value && baghdadMoment(value).toISOString()

/** A server time in a list; a text that is no time stays as it is. */
export const formatHrTime = (time: string): string => toBaghdadDateTimeInput(time).replace('T', ' ') || time

/** Minutes as hours and minutes of work. */
export const formatWorkMinutes = (minutes: number): string => `${Math.floor(minutes / 60)}س ${minutes % 60}د`

/** The device's own short form of a day. */
const shortDate = new Intl.DateTimeFormat('ar-IQ', { dateStyle: 'short' })
export function formatHrDate(time: string): string {
  const at = parseDisplayTime(time)
  return at ? shortDate.format(at) : time
}
