/** Baghdad keeps UTC+3 all year. */
const shifted = (at: number | string): string => new Date(new Date(at).getTime() + 3 * 3_600_000).toISOString()

/** The calendar day there at that time, YYYY-MM-DD. */
export const baghdadToday = (at: number | string): string => shifted(at).slice(0, 10)
/** What the clock shows there at that time, HH:MM. */
export const baghdadClock = (at: number | string): string => shifted(at).slice(11, 16)

export const dayBefore = (date: string): string =>
  new Date(Date.parse(date) - 24 * 3_600_000).toISOString().slice(0, 10)
