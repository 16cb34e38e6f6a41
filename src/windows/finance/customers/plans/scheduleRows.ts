import type { Instalment, InstalmentPlan, RescheduleRequest } from '../../../../api/kestav/customers'

export type ScheduleRow = RescheduleRequest['installments'][number]

export const scheduleRows = ({ installments }: InstalmentPlan): ScheduleRow[] =>
  installments.map(({ id, date, total }) => ({ id, date, total }))

/** What the server would refuse, once something is there. */
export const shortReason = (reason: string): string | null =>
  reason && reason.trim().length < 3 ? 'اكتب 3 أحرف على الأقل.' : null

export const isPaidInFull = ({ paid, total }: Instalment): boolean => paid === total

export const rowsTotal = (rows: readonly ScheduleRow[]): number => rows.reduce((sum, { total }) => sum + total, 0)

export const isRescheduled = (plan: InstalmentPlan, rows: readonly ScheduleRow[]): boolean =>
  JSON.stringify(scheduleRows(plan)) !== JSON.stringify(rows)

/** What is wrong with a row, where the table's sum doesn't tell. */
export function rowProblem(plan: InstalmentPlan, rows: readonly ScheduleRow[]): string | null {
  if (rows.some(({ date }) => !date)) return 'أكمل تاريخ كل قسط.'
  const isBelowPaid = plan.installments.some(({ paid }, place) => (rows[place]?.total ?? 0) < paid)
  return isBelowPaid ? 'قيمة القسط لا تقل عن المدفوع منه.' : null
}

/** Whether the rows may take the place of the plan's instalments: the same debt, and nothing below what is paid. */
export function isScheduleValid(plan: InstalmentPlan, rows: readonly ScheduleRow[]): boolean {
  const isRowValid = ({ id, date, total }: ScheduleRow) => {
    const saved = plan.installments.find((instalment) => instalment.id === id)
    if (!saved || !date || total < saved.paid) return false
    // It once was paid, and that payment was taken back.
    const isEmptied = saved.total === 0 && saved.paid === 0 && (plan.protected_ids?.includes(id) ?? false)
    return total > 0 || isEmptied
  }
  return rowsTotal(rows) === plan.total && rows.every(isRowValid)
}

type Change =
  | { kind: 'moved' | 'added'; number: number; from: { date: string; total: number }; to: Instalment }
  | { kind: 'dropped'; number: number; total: number }

/** What an entry of a plan's history did to its instalments. */
export function scheduleChanges({ before, after }: InstalmentPlan['history'][number]): Change[] {
  const find = (list: Instalment[], id: number) => list.find((instalment) => instalment.id === id)
  const changed = after.flatMap((to): Change[] => {
    const from = find(before, to.id)
    if (!from) return [{ kind: 'added', number: to.number, from: { date: '—', total: 0 }, to }]
    const isSame = from.date === to.date && from.total === to.total
    return isSame ? [] : [{ kind: 'moved', number: to.number, from, to }]
  })
  const dropped = before
    .filter(({ id }) => !find(after, id))
    .map(({ number, total }): Change => ({ kind: 'dropped', number, total }))
  return [...changed, ...dropped]
}
