/** The days of a month in weeks that begin on Monday, with nothing before the first one. */
export function monthCells<Day extends { date: string }>(days: readonly Day[]): (Day | null)[] {
  const [first] = days
  const before = first ? (new Date(`${first.date}T12:00:00Z`).getUTCDay() + 6) % 7 : 0
  return [...Array.from({ length: before }, () => null), ...days]
}

export const weekCount = (cells: readonly unknown[]): number => Math.ceil(cells.length / 7)

/** Week 0 is all of them. */
export const weekOf = <Cell>(cells: readonly Cell[], week: number): readonly Cell[] =>
  week === 0 ? cells : cells.slice(7 * (week - 1), 7 * week)
