import { z } from 'zod'
import { baghdadToday, dayBefore } from '../../../shared/baghdadTime'
import type { KestavRequest } from '../../../shared/ipc'
import type { Permission, Session } from '../../../shared/session'
import { checked } from '../../basics/checked'

/** A record as the server sent it. */
export type HrRow = Record<string, unknown>
const row = z.record(z.string(), z.unknown())

/** The staff's data of one scope, as of one moment. */
export const hrBundleSchema = z.object({
  people: z.array(row),
  /** Whole files, by the person's id. */
  details: z.record(z.string(), row),
  lookups: row,
  overview: row,
  /** Lists by tab; those of attendance and payroll by day and month too. */
  workspaces: z.record(z.string(), z.array(row)),
  /** When the download began, in epoch milliseconds. */
  startedAt: z.number().optional(),
})
export type HrBundle = z.infer<typeof hrBundleSchema>

const revisionSchema = z.object({ revision: z.string().min(1), scope_revision: z.string().min(1) })
type Revision = z.infer<typeof revisionSchema>
const pageSchema = z.object({
  rows: z.array(row),
  page: z.number(),
  page_size: z.number(),
  total: z.number(),
  total_pages: z.number(),
})
const bundlePageSchema = revisionSchema.extend({
  directory: pageSchema,
  details: z.array(z.object({ person: z.looseObject({ id: z.unknown() }) }).loose()),
  lookups: row.optional(),
  overview: row.optional(),
})

const MOST_PAGES = 1_000
const PAGE_SIZE = 100
const PAGE_TIMEOUT_MS = 60_000
const DAYS = 8
const MONTHS = 3

/** Reads everything from one state of the server's data. `read` fails when the user may no longer have it. */
export async function downloadHrBundle(
  read: (request: KestavRequest) => Promise<unknown>,
  session: Session,
  startedAt: number,
): Promise<HrBundle> {
  const readRevision = async () =>
    checked(revisionSchema, await read({ method: 'GET', path: '/hr/api/offline/revision' }))
  const isSame = (one: Revision, other: Revision) =>
    one.revision === other.revision && one.scope_revision === other.scope_revision

  const bundle: HrBundle = { people: [], details: {}, lookups: {}, overview: {}, workspaces: {}, startedAt }
  const revision = await readRevision()
  for (let page = 1, pages = 1; page <= pages; page++) {
    if (page > MOST_PAGES) throw new Error('بيانات الموارد البشرية تتجاوز حجم التنزيل المسموح')
    const query = { page, page_size: PAGE_SIZE }
    const part = checked(
      bundlePageSchema,
      await read({ method: 'GET', path: '/hr/api/offline', query, timeoutMs: PAGE_TIMEOUT_MS }),
    )
    if (!isSame(part, revision)) {
      throw new Error('تغيّرت بيانات الموارد البشرية أثناء التنزيل؛ أعد المزامنة للحصول على نسخة متناسقة')
    }
    bundle.people.push(...part.directory.rows)
    for (const file of part.details) bundle.details[String(file.person.id)] = file
    bundle.lookups = part.lookups ?? bundle.lookups
    bundle.overview = part.overview ?? bundle.overview
    pages = part.directory.total_pages
  }

  for (const { key, ...list } of workspaceLists(session.permissions, startedAt)) {
    const rows: HrRow[] = []
    for (let page = 1, pages = 1; page <= pages; page++) {
      if (page > MOST_PAGES) throw new Error('عدد سجلات الموارد البشرية يتجاوز الحد المسموح')
      const query = { ...list, page, page_size: PAGE_SIZE }
      const part = checked(
        pageSchema,
        await read({ method: 'GET', path: '/hr/api/workspace', query, timeoutMs: PAGE_TIMEOUT_MS }),
      )
      rows.push(...part.rows)
      pages = part.total_pages
    }
    bundle.workspaces[key] = rows
  }

  if (!isSame(await readRevision(), revision)) {
    throw new Error('تغيّرت بيانات الموارد البشرية أثناء التنزيل؛ بقيت النسخة السابقة محفوظة')
  }
  return bundle
}

type WorkspaceList = { key: string; tab: string; date?: string; month?: string }

function workspaceLists(permissions: Permission[], now: number): WorkspaceList[] {
  const mayRead = (permission: Permission) => permissions.includes(permission)
  const isOwn = mayRead('hr.self')
  const lists: WorkspaceList[] = []
  if (mayRead('hr.attendance.view') || isOwn) {
    let date = baghdadToday(now)
    for (let day = 0; day < DAYS; day++, date = dayBefore(date)) {
      lists.push({ key: `attendance:${date}`, tab: 'attendance', date })
    }
  }
  if (mayRead('hr.payroll.view') || isOwn) {
    let month = baghdadToday(now).slice(0, 7)
    for (let count = 0; count < MONTHS; count++, month = dayBefore(`${month}-01`).slice(0, 7)) {
      lists.push({ key: `payroll:${month}`, tab: 'payroll', month })
    }
  }
  const others = {
    leave: mayRead('hr.leave.manage') || isOwn,
    advances: mayRead('hr.advance.view') || isOwn,
    resources: mayRead('hr.resources.manage'),
    commissions: mayRead('hr.commission.view') || isOwn,
  }
  for (const [tab, isWanted] of Object.entries(others)) if (isWanted) lists.push({ key: tab, tab })
  return lists
}
