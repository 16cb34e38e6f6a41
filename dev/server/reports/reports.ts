/*
 * Connects the report addresses to the functions that work the sections out. section() is the one
 * gate: it checks the name and the permission before it reads anything, and print and export go
 * through it as well. For these two, printed() gathers all pages and turns them into documents, so
 * paper, spreadsheet and screen share the same figures.
 */
import type { ReportSection } from '../../../shared/reports'
import { Call } from '../http/call'
import { forbidden, notFound } from '../http/refusal'
import type { Group } from '../http/router'
import { type PrintedDocument, printPage } from '../output/printPage'
import { documentSheet } from '../output/spreadsheet'
import { allowedSections, dashboard } from './dashboard'
import { inventory, purchases } from './goods'
import { cash, cashflow, equity, expenses, profit } from './money'
import { type Report, reportTables, reportTitle } from './printed'
import { customers, employees, invoices, sales } from './sales'
import { echo, type Scope, scopeOf } from './scope'

/**
 * Lets through any lowercase word, so whether such a section exists is still to be checked in
 * section().
 */
const SECTION = '{section:[a-z]+}'

export const reports: Group = {
  success: {
    'GET /reports/api/v2/meta': ['view_reports', meta],
    'GET /reports/api/v2/dashboard': ['view_reports', (call) => withEcho(call, dashboard)],
    [`GET /reports/api/v2/section/${SECTION}`]: ['view_reports', section],
  },
  raw: {
    [`GET /reports/api/v2/print/${SECTION}`]: ['view_reports', (call) => printPage(call.company, ...printed(call))],
    [`GET /reports/api/v2/export/${SECTION}.xlsx`]: [
      'view_reports',
      (call) => documentSheet(call.company, ...printed(call)),
    ],
  },
}

/**
 * Read only when a call arrives, which is why it may stand below the routes.
 */
const SECTIONS: Record<ReportSection, (call: Call, scope: Scope) => object> = {
  sales,
  profit,
  expenses,
  cash,
  customers,
  purchases,
  inventory,
  invoices,
  employees,
  cashflow,
  equity,
}

function meta(call: Call) {
  const { company } = call
  return {
    company: company.name,
    sections: allowedSections(call),
    can_export: true,
    can_pick_branch: call.branchId === null,
    branches: company.branches.rows
      .filter((branch) => branch.is_active && call.sees(branch.id))
      .map(({ id, name }) => ({ id, name })),
    employees: company.users.rows.filter((user) => user.active).map(({ id, name }) => ({ id, name })),
  }
}

/**
 * The answer carries the filters as they were understood, and both halves use the same scope.
 */
function withEcho(call: Call, read: (call: Call, scope: Scope) => object) {
  const scope = scopeOf(call)
  return { filters: echo(call, scope), ...read(call, scope) }
}

function section(call: Call) {
  const name = call.word('section')
  // hasOwn() makes an inherited name like 'constructor' an unknown report instead of a function to
  // call.
  if (!Object.hasOwn(SECTIONS, name)) throw notFound()
  if (!allowedSections(call)[name]) throw forbidden('ليست لديك صلاحية هذا التقرير.')
  return withEcho(call, SECTIONS[name as ReportSection])
}

/** The whole section as it is printed: with the choices on screen, but of all pages. */
function printed(call: Call): PrintedDocument[] {
  const name = call.word('section')
  const page = (number: number) => {
    // The filters on screen stay, only the paging is replaced.
    const query = { ...call.request.query, page: String(number), page_size: '500' }
    return section(new Call(call.company, { ...call.request, query }, { section: name }, call.session)) as Report
  }
  const report = page(1)
  // The first page tells how many there are; 1200 rows at 500 a page mean two more calls. Sections
  // without pages stop after the first.
  for (let next = 2; next <= (report.pagination?.total_pages ?? 1); next++)
    report.rows?.push(...(page(next).rows ?? []))
  const { date_from, date_to, branch_id, employee_id } = report.filters
  const facts: [string, string][] = [
    ['من', date_from],
    ['إلى', date_to],
    ['الفرع', branch_id ? call.company.branches.get(branch_id).name : 'كل الفروع'],
    ['الموظف', employee_id ? call.company.userName(employee_id) : 'كل الموظفين'],
    ['بحث', call.query.text('search')],
  ]
  const title = `تقرير ${reportTitle(name as ReportSection)}`
  // Only the first table carries the report's title and the facts; the others follow it.
  return reportTables(report).map(({ title: part, ...table }, index) =>
    index ? { title: part, follows: true, table } : { title: `${title}: ${part}`, facts, table },
  )
}
