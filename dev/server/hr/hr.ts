/*
 * Ties the staff module to its addresses: each reading has its own route, while changes go through
 * a single POST that looks the action up in a table of commands. A command passes its permission
 * checks, runs once under the id sent with it and then raises the company's change count. That
 * count feeds the revision by which a reader without the server can tell whether its copy is still
 * current. The file also builds the readings that draw on several parts at once: the choices for
 * forms, the headline figures and the offline bundle.
 */
import { z } from 'zod'
import type { Permission } from '../../../shared/session'
import { groupBy, sum } from '../company/lists'
import { branchesOf, permissionsOf } from '../company/staff'
import type { Call } from '../http/call'
import { forbidden, invalid } from '../http/refusal'
import { revisionOf } from '../http/revisions'
import type { Group } from '../http/router'
import { sessionOf } from '../shell/auth'
import { advanceCommands } from './advances'
import { attendanceCommands, attendanceOn, calendar, corrections } from './attendance'
import { commissionCommands, commissionsDue } from './commissions'
import { leaveCommands } from './leave'
import { listRows, workspace } from './lists'
import { notifications } from './notifications'
import { approvedItems, payrollCommands, showPayItem } from './payroll'
import { details, directory, employeeDetails, isInKeeping, peopleCommands, readDocument } from './people'
import { hrOf, isEmployed, today, visiblePeople } from './records'
import { publicForm, readApplicantFile, readRecruitment, recruitmentCommands } from './recruitment'
import { printReport, reportSheet } from './reports'
import { readStatement } from './statement'

/**
 * Either right opens the general readings, so the handlers themselves must narrow what a holder of
 * "hr.self" gets.
 */
const STAFF = ['hr.view', 'hr.self'] as const
/**
 * The route pattern lists the reports that exist, so another name does not match the two report
 * routes.
 */
const REPORT = '{report:employees|attendance|payroll|advances|commissions|leave|resources|settlement|statement}'

/**
 * Recruitment asks for its own right instead of STAFF, and the careers form is open to anybody who
 * has its token.
 */
export const hr: Group = {
  raw: {
    'GET /hr/api/notifications': [STAFF, notifications],
    'GET /hr/api/page': [STAFF, directory],
    'GET /hr/api/lookups': [STAFF, lookups],
    'GET /hr/api/overview': [STAFF, overview],
    'GET /hr/api/people/{id}': [STAFF, details],
    'GET /hr/api/calendar': [STAFF, calendar],
    'GET /hr/api/corrections': [STAFF, corrections],
    'GET /hr/api/statement': [STAFF, readStatement],
    'GET /hr/api/workspace': [STAFF, workspace],
    'GET /hr/api/recruitment': ['hr.recruitment.manage', readRecruitment],
    'GET /hr/api/documents/{id}': [STAFF, readDocument],
    'GET /hr/api/applicant-files/{id}': ['hr.recruitment.manage', readApplicantFile],
    'GET /hr/api/offline/revision': [STAFF, revisions],
    'GET /hr/api/offline': [STAFF, bundlePage],
    [`GET /hr/api/reports/${REPORT}/print`]: [STAFF, printReport],
    [`GET /hr/api/reports/${REPORT}/xlsx`]: [STAFF, reportSheet],
    'GET /careers/{token:[0-9a-f]+}': ['anybody', publicForm],
  },
  success: { 'POST /hr/api/commands': [STAFF, command] },
}

/**
 * What commands answer with: the id of the row, and the new version where the row is guarded by
 * one, so that the next command can send it.
 */
type Result = { id: number; version?: number; remaining?: number; url?: string }
/**
 * A single permission or a list of which one is enough. A second right that must be held as well
 * goes into ALSO.
 */
type Command = [needs: Permission | readonly Permission[], run: (call: Call) => Result]

/** Any one of the permissions opens a command; the holder of `hr.self` alone reaches only his own records. */
const COMMANDS: Record<string, Command> = {
  'employee.create': ['hr.employees.create', peopleCommands.create],
  'employee.update': ['hr.employees.edit', peopleCommands.update],
  'employee.state': ['hr.employees.state', peopleCommands.setState],
  'employee.terminate': ['hr.employees.state', peopleCommands.terminate],
  'employee.bulk': [['hr.employees.edit', 'hr.shifts.manage', 'hr.employees.state'], peopleCommands.bulk],
  'document.create': ['hr.resources.manage', peopleCommands.addDocument],
  'asset.assign': ['hr.resources.manage', peopleCommands.assignAsset],
  'asset.return': ['hr.resources.manage', peopleCommands.returnAsset],
  'resource.record': ['hr.resources.manage', peopleCommands.addRecord],
  'department.create': ['hr.resources.manage', peopleCommands.createDepartment],
  'scope.update': ['hr.settings.manage', peopleCommands.setScope],
  'attendance.record': [['hr.attendance.record', 'hr.self'], attendanceCommands.record],
  'attendance.correct': ['hr.attendance.approve', attendanceCommands.correct],
  'attendance.correction_request': [['hr.attendance.record', 'hr.self'], attendanceCommands.requestCorrection],
  'attendance.correction_decide': ['hr.attendance.approve', attendanceCommands.decideCorrection],
  'shift.create': ['hr.shifts.manage', attendanceCommands.createShift],
  'shift.assign': ['hr.shifts.manage', attendanceCommands.assignShift],
  'calendar.save': ['hr.settings.manage', attendanceCommands.saveDay],
  'leave.request': [['hr.leave.manage', 'hr.self'], leaveCommands.request],
  'leave.decide': ['hr.leave.approve', leaveCommands.decide],
  'leave.cancel': ['hr.leave.approve', leaveCommands.cancel],
  'leave.entitlement': ['hr.settings.manage', leaveCommands.setEntitlement],
  'leave_type.create': ['hr.settings.manage', leaveCommands.createType],
  'payroll.prepare': ['hr.payroll.prepare', payrollCommands.prepare],
  'payroll.recalculate': ['hr.payroll.prepare', payrollCommands.recalculate],
  'payroll.decide': [['hr.payroll.review', 'hr.payroll.approve'], payrollCommands.decide],
  'payroll.pay': ['hr.payroll.pay', payrollCommands.pay],
  'payroll.adjustment': ['hr.payroll.prepare', payrollCommands.adjust],
  'advance.request': ['hr.advance.create', advanceCommands.request],
  'advance.decide': ['hr.advance.approve', advanceCommands.decide],
  'advance.pay': ['hr.advance.pay', advanceCommands.pay],
  'commission.approve': ['hr.commission.manage', commissionCommands.approve],
  'commission.pay': ['hr.commission.pay', commissionCommands.pay],
  'commission.import': ['hr.commission.manage', commissionCommands.import],
  'commission.change': ['hr.commission.manage', commissionCommands.approveChange],
  'commission.assign': ['hr.commission.manage', commissionCommands.assign],
  'commission.policy': ['hr.commission.manage', commissionCommands.addPolicy],
  'recruitment.form': ['hr.recruitment.manage', recruitmentCommands.saveForm],
  'recruitment.link': ['hr.recruitment.manage', recruitmentCommands.createLink],
  'recruitment.link_state': ['hr.recruitment.manage', recruitmentCommands.setLinkState],
  'recruitment.decide': ['hr.recruitment.manage', recruitmentCommands.decide],
  'recruitment.convert': ['hr.employees.create', recruitmentCommands.convert],
}

/** Commands that need a second right besides. */
const ALSO: Record<string, Permission> = {
  'employee.terminate': 'hr.resources.manage',
  'scope.update': 'manage_employees',
  'recruitment.convert': 'hr.recruitment.manage',
}

function command(call: Call) {
  const sent = call.read(z.object({ id: z.uuid(), action: z.string(), payload: z.record(z.string(), z.unknown()) }))
  // Only the table's own keys count, so an action named "constructor" does not find something
  // inherited from Object.
  const [needs, run] = Object.hasOwn(COMMANDS, sent.action) ? (COMMANDS[sent.action] as Command) : []
  if (!needs || !run) throw invalid('العملية غير معروفة.')
  // Wrapping and flattening treats a single permission and a list alike.
  if (![needs].flat().some((permission) => call.can(permission))) throw forbidden()
  // Asked on top of the first check: ending an employment takes both "hr.employees.state" and
  // "hr.resources.manage".
  const also = ALSO[sent.action]
  if (also) call.need(also)
  // Permissions are checked outside once, so they are asked again even when the same message is
  // sent a second time.
  return call.once(sent.id, sent, () => {
    const result = run(call)
    // Raised only after run has returned, so a refused command leaves the revision as it was. A
    // change made past this point would go unnoticed by offline copies.
    hrOf(call.company).changes.count++
    return result
  })
}

function lookups(call: Call) {
  const { company, user } = call
  const { departments, shifts, leaveTypes, assets, calendar, scopes } = hrOf(company)
  // Branches must be both the user's own and within what this call sees.
  const open = branchesOf(company, user).filter((branch) => call.sees(branch.id))
  // A row without a branch belongs to the whole company and is shown to everyone who gets this
  // far.
  const isOpen = ({ branch_id }: { branch_id: number | null }) =>
    branch_id === null || open.some(({ id }) => id === branch_id)
  // Accounts and access scopes are for those who manage employees; others get empty lists, so the
  // shape of the answer stays the same.
  const managesAccounts = call.can('manage_employees')
  // Assets are listed only while nobody holds them, since the list is there to pick one to hand
  // out.
  return {
    calendar: calendar.rows.filter(isOpen),
    permissions: permissionsOf(company, user).filter((permission) => permission.startsWith('hr.')),
    branches: open.map(({ id, name }) => ({ id, name })),
    departments: departments.rows.filter(isOpen),
    shifts: shifts.rows.filter(isOpen),
    leave_types: leaveTypes.rows,
    treasury_accounts: company.books.treasury.rows
      .filter((account) => call.sees(account.branch_id))
      .map(({ id, name, branch_id }) => ({ id, name, branch_id })),
    accounts: managesAccounts ? company.users.rows.map(({ id, name, branch_id }) => ({ id, name, branch_id })) : [],
    assets: assets.rows
      .filter((asset) => isOpen(asset) && !isInKeeping(company, asset.id))
      .map(({ id, name, branch_id }) => ({ id, name, branch_id })),
    access_scopes: managesAccounts ? [...scopes].map(([employee_id, scope]) => ({ employee_id, ...scope })) : [],
  }
}

/** The figures above the window's lists; null for what the user may not see. */
function overview(call: Call) {
  const { company } = call
  // Only people still employed and visible to this user count, and the figures for attendance,
  // salaries and commissions rest on this same group.
  const people = visiblePeople(call).filter((person) => isEmployed(company, person))
  const ids = new Set(people.map((person) => person.id))
  // Groups by today's state. A state that nobody is in has no entry in the answer, rather than a
  // 0.
  const states = groupBy(people, (person) => attendanceOn(company, person, today(company)).state)
  const month = today(company).slice(0, 7)
  // Takes approved pay items of the current month alone; a run still being prepared does not show
  // in the figures.
  const salaries = approvedItems(company)
    .filter(({ item, run }) => run.month === month && ids.has(item.person_id))
    .map(({ item }) => showPayItem(company, item))
  // Null tells "not allowed to see" apart from a real sum of 0.
  const seesPay = call.can('hr.payroll.view')
  // These come through the same list the advances window uses, so the figure and the list agree.
  const advances = listRows(call, 'advances').map((row) => Number(row.remaining))
  // The commission figure is what is approved but unpaid; pending commissions are left out of it.
  return {
    employees: people.length,
    attendance: Object.fromEntries([...states].map(([state, found]) => [state, found.length])),
    salaries: seesPay ? sum(salaries, (row) => row.net) : null,
    salary_paid: seesPay ? sum(salaries, (row) => row.paid) : null,
    advances: call.can('hr.advance.view') ? sum(advances, (remaining) => remaining) : null,
    commissions: call.can('hr.commission.view') ? commissionsDue(company, ids).commission_due : null,
  }
}

/** Two readings with equal revisions saw the same data. */
function revisions({ company, user, branchId }: Call) {
  // Today is part of the revision because attendance and monthly figures change with the date even
  // when no command ran.
  return {
    revision: revisionOf([hrOf(company).changes.count, today(company)]),
    scope_revision: sessionOf(company, user, branchId).hr_scope_revision ?? '',
  }
}

/** A page of the staff with their files, for reading without the server. */
function bundlePage(call: Call) {
  // Takes the same page parameters as the directory, so a reader fetches page after page until it
  // has everybody.
  const page = directory(call)
  // Lookups and overview travel with the first page only, as they are the same for the whole
  // bundle. The revisions go with every page, so a reader can notice that the data changed between
  // two of them.
  return {
    directory: page,
    details: page.rows.map((row) => employeeDetails(call, call.company.people.get(row.id))),
    ...(page.page === 1 && { lookups: lookups(call), overview: overview(call) }),
    ...revisions(call),
  }
}
