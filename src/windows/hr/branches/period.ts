export type Period = { from: string; to: string }

/** This month until `today`, a day as YYYY-MM-DD. */
export const currentPeriod = (today: string): Period => ({ from: `${today.slice(0, 7)}-01`, to: today })

/** What of a period stays when the day changes: a chosen end keeps its beginning. */
export function chosenPeriod(period: Period, current: Period): Partial<Period> {
  if (period.to !== current.to) return period
  return period.from === current.from ? {} : { from: period.from }
}

export const isPeriod = (from: string, to: string): boolean => from !== '' && to !== '' && from <= to
