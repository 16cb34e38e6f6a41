/*
 * Collects the notices shown to one user: pending leave, advances and corrections, payroll runs
 * that await a step, new applicants and contracts near their end. Each source adds to `found` only
 * if the user holds the matching permission, and the rows about people are also limited to those
 * the user can see. A last pass gives all notices the same shape.
 */
import { addDays } from '../../../shared/baghdadTime'
import type { Call } from '../http/call'
import { advancesOf } from './advances'
import { payrollOf } from './payroll'
import { fileOf, hrOf, today, visiblePeople } from './records'
import { newApplicants } from './recruitment'

interface Notice {
  type: string
  id: number
  title: string
  body: string
  date: string
  tab: string
  tone?: 'info' | 'warning' | 'success'
  person_id?: number | null
  month?: string | null
}

/**
 * Caps leave, advances, corrections and applicants separately; payroll runs and contracts are not
 * cut.
 */
const NEWEST = 5

/** What waits for a decision that the user may take, the newest of each kind, and what will soon run out. */
export function notifications(call: Call) {
  const { company } = call
  const { leaves, corrections, leaveTypes } = hrOf(company)
  // Serves as both filter and name lookup: a request whose person is missing from this map is
  // dropped by `waiting`.
  const people = new Map(visiblePeople(call).map((person) => [person.id, person]))
  const nameOf = (personId: number) => people.get(personId)?.name ?? ''
  // Rows are taken from the end of the table, so with seven pending requests the last five added
  // remain, still in stored order.
  const waiting = <Row extends { person_id: number; status: string }>(rows: readonly Row[]) =>
    rows.filter((row) => row.status === 'pending' && people.has(row.person_id)).slice(-NEWEST)
  const found: Notice[] = []

  if (call.can('hr.leave.approve'))
    for (const { id, person_id, type_id, starts, ends } of waiting(leaves.rows))
      found.push({
        type: 'leave',
        id,
        title: `طلب إجازة: ${nameOf(person_id)}`,
        body: `${leaveTypes.get(type_id).name} من ${starts} إلى ${ends}`,
        date: starts,
        tab: 'leave',
        person_id,
      })
  if (call.can('hr.advance.approve'))
    for (const { id, person_id, amount, first_month } of waiting(advancesOf(company)))
      found.push({
        type: 'advance',
        id,
        title: `طلب سلفة: ${nameOf(person_id)}`,
        body: `${amount.toLocaleString('en-US')} د.ع`,
        date: today(company),
        tab: 'advances',
        person_id,
        month: first_month,
      })
  if (call.can('hr.attendance.approve'))
    for (const { id, person_id, reason, date } of waiting(corrections.rows))
      found.push({
        type: 'correction',
        id,
        title: `تصحيح حضور: ${nameOf(person_id)}`,
        body: reason,
        date,
        tab: 'corrections',
        person_id,
      })
  for (const { id, month, status, branch_id } of payrollOf(company).runs.rows) {
    // Runs belong to a branch and not to a person, so visibility is checked by branch here.
    if (!call.sees(branch_id) || status === 'approved') continue
    // A draft waits for a reviewer and a reviewed run for an approver; a user with just one of the
    // two rights sees only the runs at that step.
    if (!call.can(status === 'draft' ? 'hr.payroll.review' : 'hr.payroll.approve')) continue
    const body = `${company.branches.get(branch_id).name} — ${status === 'draft' ? 'بانتظار المراجعة' : 'بانتظار الاعتماد'}`
    found.push({
      type: 'payroll_review',
      id,
      title: `رواتب ${month}`,
      body,
      date: today(company),
      tab: 'payroll',
      month,
    })
  }
  if (call.can('hr.recruitment.manage'))
    for (const { id, date } of newApplicants(call).slice(-NEWEST))
      found.push({ type: 'applicant', id, title: `طلب توظيف #${id}`, body: 'طلب جديد', date, tab: 'recruitment' })
  // Dates are compared as text, which works because year, month and day stand in that order. An
  // empty `contract_end` is skipped first, since it would sort before any date.
  const soon = addDays(today(company), 30)
  for (const person of people.values()) {
    const { contract_end, status } = fileOf(company, person)
    if (call.can('hr.employees.edit') && status !== 'terminated' && contract_end && contract_end <= soon)
      found.push({
        type: 'contract',
        id: person.id,
        title: `عقد ${person.name} ينتهي قريباً`,
        body: contract_end,
        date: today(company),
        tab: 'employees',
        tone: 'warning',
        person_id: person.id,
      })
  }
  // The defaults stand before the spread, so a notice's own tone, person or month replaces them.
  // The type goes into the key because ids from different tables can be equal.
  const items = found.map(({ id, ...notice }) => ({
    key: `${notice.type}:${id}`,
    tone: 'info' as const,
    person_id: null,
    month: null,
    ...notice,
  }))
  // Counts the notices after the cap, not all that is pending.
  return { total: items.length, items }
}
