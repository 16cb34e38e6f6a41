/** YYYY-MM-DD by the device's own clock. */
export const localDate = (date: Date): string =>
  [date.getFullYear(), date.getMonth() + 1, date.getDate()].map((part) => String(part).padStart(2, '0')).join('-')

/** This month until today. */
export function currentPeriod() {
  const today = new Date()
  return { from: localDate(new Date(today.getFullYear(), today.getMonth(), 1)), to: localDate(today) }
}
export type Period = ReturnType<typeof currentPeriod>

export const isPeriod = (from: string, to: string): boolean => from !== '' && to !== '' && from <= to
