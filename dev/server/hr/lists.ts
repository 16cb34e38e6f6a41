/*
 * Builds the rows of one work list and pages them. `workspace` takes the tab from the query and
 * passes the result of `listRows` to `rowsPage`. A tab gathers the people visible under its
 * permission, narrows them by the shared filters and an optional person, and then keeps the rows
 * that belong to them. An unknown tab gives an empty list.
 */
import { rowsPage } from '../company/lists'
import type { Person } from '../company/records'
import type { Call } from '../http/call'
import { advancesOf, showAdvance } from './advances'
import { attendanceRows } from './attendance'
import { allCommissions, showCommission } from './commissions'
import { showLeave } from './leave'
import { payrollOf, showPayItem } from './payroll'
import { filtered } from './people'
import { hrOf, personName, today, visiblePeople } from './records'

/** The rows of a work list that the user may see; `hr.self` shows one's own. */
export function listRows(call: Call, tab: string): Record<string, unknown>[] {
  const { company, query } = call
  const personId = query.number('person_id')
  const month = query.text('month') || today(company).slice(0, 7)
  const people = (...permissions: Parameters<typeof visiblePeople>[1][]) =>
    filtered(call, visiblePeople(call, ...permissions)).filter((person) => !personId || person.id === personId)
  // Filtering makes a new array, so `reverse` puts the latest added row first without touching the
  // table.
  const of = <Row extends { person_id: number }>(rows: readonly Row[], staff: Person[]) => {
    const ids = new Set(staff.map((person) => person.id))
    return rows.filter((row) => ids.has(row.person_id)).reverse()
  }
  switch (tab) {
    case 'attendance': {
      // An explicit date wins. A person together with a month leaves the day empty, so that the
      // month decides; otherwise the list shows today.
      const day = query.text('date') || (personId && query.text('month') ? '' : today(company))
      return attendanceRows(call, people('hr.attendance.view'), day, month)
    }
    case 'payroll':
      // The second `reverse` undoes the one in `of`: salaries stay in stored order.
      return of(payrollOf(company).items.rows, people('hr.payroll.view'))
        .reverse()
        .map((item) => showPayItem(company, item))
        .filter((row) => row.date === month)
    case 'advances':
      return of(advancesOf(company), people('hr.advance.view')).map((advance) => showAdvance(company, advance))
    case 'commissions':
      return of(allCommissions(company), people('hr.commission.view')).map((commission) =>
        showCommission(company, commission),
      )
    case 'leave':
      return of(hrOf(company).leaves.rows, people('hr.leave.manage')).map((leave) => showLeave(company, leave))
    case 'resources':
      // `people()` below names no permission, so this check alone guards the tab.
      if (!call.can('hr.resources.manage')) return []
      return of(hrOf(company).resources.rows, people()).map((record) => ({
        ...personName(company, record.person_id),
        ...record,
      }))
    default:
      return []
  }
}

export const workspace = (call: Call) =>
  rowsPage(call.query, listRows(call, call.query.text('tab') || 'attendance'), { show: (row) => row })
