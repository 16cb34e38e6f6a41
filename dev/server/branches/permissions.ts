/*
 * Manages what employees may do, through roles they hold and through exceptions granted or denied
 * to one person. Changes to either are written to an audit log after they succeed, and the
 * handlers answer with the new state so the window can redraw itself. Administrators are outside
 * all this: they are shown, but their roles and exceptions cannot be edited here. Roles are told
 * apart by name, which also decides whether a ready-made template counts as installed.
 */
import { z } from 'zod'
import { type Company, partOf } from '../company/company'
import { PERMISSION_CATALOGUE } from '../company/permissionCatalogue'
import type { Role, User } from '../company/records'
import { isAdmin, isAllowed, ROLE_TEMPLATES } from '../company/staff'
import { Table } from '../company/tables'
import { timestamp } from '../company/time'
import type { Call } from '../http/call'
import { id, requiredText, text } from '../http/input'
import { conflict, invalid } from '../http/refusal'
import type { Group } from '../http/router'

export const permissions: Group = {
  ok: {
    'GET /api/v1/desktop/permissions/catalog': ['manage_permissions', () => ({ groups: catalogue })],
    'GET /api/v1/desktop/permissions/employees': ['manage_permissions', employees],
    'GET /api/v1/desktop/permissions/employees/{id}': ['manage_permissions', employee],
    'POST /api/v1/desktop/permissions/employees/{id}/overrides': ['manage_permissions', setOverrides],
    'POST /api/v1/desktop/permissions/employees/{id}/roles': ['manage_permissions', setRoles],
    'GET /api/v1/desktop/permissions/role-templates': [
      'manage_permissions',
      ({ company }) => ({ rows: templates(company) }),
    ],
    'POST /api/v1/desktop/permissions/role-templates/install': ['manage_permissions', installTemplates],
    'GET /api/v1/desktop/permissions/roles': ['manage_permissions', ({ company }) => ({ rows: roles(company) })],
    'POST /api/v1/desktop/permissions/roles': ['manage_permissions', saveRole],
    'POST /api/v1/desktop/permissions/roles/{id}': ['manage_permissions', saveRole],
    'POST /api/v1/desktop/permissions/roles/{id}/delete': ['manage_permissions', deleteRole],
    'GET /api/v1/desktop/permissions/audit': [
      'manage_permissions',
      ({ company }) => ({ rows: logOf(company).rows.toReversed() }),
    ],
  },
}

/**
 * A label ending in an exclamation mark belongs to a sensitive permission. The mark is cut off for
 * display and becomes a flag, so "Delete!" is shown as "Delete" with `sensitive` true.
 */
const catalogue = PERMISSION_CATALOGUE.map(({ key, title, labels }) => ({
  key,
  title,
  permissions: Object.entries(labels).map(([name, label]) => ({
    name,
    label: label.replace(/!$/, ''),
    sensitive: label.endsWith('!'),
  })),
}))
/**
 * The same permissions as a flat list. It is what exceptions are validated against and what an
 * employee's page goes through.
 */
const known = catalogue.flatMap((group) => group.permissions.map(({ name }) => ({ name, group: group.key })))

/**
 * The name is stored instead of a user id, so an entry keeps the name its author had at the time.
 */
interface LogEntry {
  id: number
  at: string
  by: string
  action: string
  summary: string
  payload: Record<string, unknown>
}
const logOf = partOf(() => new Table<LogEntry>())

/**
 * Call this after the change has been made. Refusals are thrown earlier, so a refused request
 * leaves no entry.
 */
function log({ company, user }: Call, action: string, summary: string, payload: LogEntry['payload']) {
  logOf(company).add({ at: timestamp(company.now()), by: user.name, action, summary, payload })
}

/**
 * Expects every held role to exist. `deleteRole` keeps this true by refusing to remove a role that
 * somebody holds.
 */
const rolesOf = (company: Company, user: User) => user.role_ids.map((id) => company.roles.get(id))

/**
 * Inactive users are listed too. The number of overrides counts grants and denials together.
 */
function employees({ company }: Call) {
  return {
    rows: company.users.rows.map((user) => ({
      id: user.id,
      name: user.name,
      username: user.username,
      role: user.role,
      active: user.active,
      branch: company.branches.get(user.branch_id).name,
      roles: rolesOf(company, user).map((role) => role.name),
      overrides: user.overrides.size,
      is_admin: isAdmin(user),
    })),
  }
}

function employee(call: Call) {
  const { company } = call
  const user = company.users.get(call.id())
  const { id, name, role, active } = user
  return {
    employee: { id, name, role, active, is_admin: isAdmin(user) },
    role_ids: user.role_ids,
    permissions: known.map(({ name, group }) => {
      // All roles that contain the permission are named, even where an exception or administrator
      // rights decide.
      const givenBy = rolesOf(company, user).filter((role) => role.permissions.includes(name))
      const override = user.overrides.get(name) ?? null
      // The source is the first that applies: administrator, then exception, then role. If a role
      // gives a permission and an exception denies it, the source reads `deny` while the role is
      // still listed.
      return {
        name,
        group,
        allowed: isAllowed(company, user, name),
        source: isAdmin(user) ? 'admin' : (override ?? (givenBy.length ? 'role' : 'none')),
        override,
        roles: givenBy.map((role) => role.name),
      }
    }),
  }
}

/**
 * Both editing handlers begin here, so an administrator is refused before the request is even
 * read.
 */
function editedUser(call: Call) {
  const user = call.company.users.get(call.id())
  if (isAdmin(user)) throw conflict('المدير العام يملك كل الصلاحيات ولا تُقيَّد بأي استثناء.')
  return user
}

function setOverrides(call: Call) {
  const user = editedUser(call)
  // Null removes an exception, so the roles decide again. Names that are not sent keep the
  // exception they have.
  const { changes, note } = call.read(
    z.object({ changes: z.record(z.string(), z.enum(['grant', 'deny']).nullable()), note: text }),
  )
  // All names are checked before the first one is changed, so a request is applied as a whole or
  // not at all.
  if (Object.keys(changes).some((name) => !known.some((permission) => permission.name === name)))
    throw invalid('إحدى الصلاحيات غير معروفة.')
  for (const [name, choice] of Object.entries(changes))
    if (choice) user.overrides.set(name, choice)
    else user.overrides.delete(name)
  log(call, 'employee.overrides', `تعديل استثناءات ${user.name} (${Object.keys(changes).length})`, { changes, note })
  return employee(call)
}

function setRoles(call: Call) {
  const user = editedUser(call)
  const { role_ids } = call.read(z.object({ role_ids: z.array(id) }))
  // Besides giving the names for the log, this refuses an unknown role before the user is changed.
  const names = role_ids.map((id) => call.company.roles.get(id, 'الدور غير موجود.').name)
  // Replaces the whole set of roles, so an empty list takes all of them away. Duplicates are
  // dropped: 3, 3, 5 is saved as 3, 5, which keeps the role names on the employee's page from
  // repeating.
  user.role_ids = [...new Set(role_ids)]
  log(call, 'employee.roles', `أدوار ${user.name}: ${names.join('، ') || 'بلا دور'}`, { role_ids })
  return employee(call)
}

/**
 * Adds how many users hold each role, the same count that blocks deletion. `holdersOf` is defined
 * below, which works because it is reached only when a request calls this.
 */
const roles = (company: Company) =>
  company.roles.rows.map((role) => ({ ...role, employees: holdersOf(company, role).length }))

/**
 * Inactive users count as holders as well, so their roles stay in place in case they return.
 */
const holdersOf = (company: Company, role: Role) => company.users.rows.filter((user) => user.role_ids.includes(role.id))

/**
 * Matched by name only: once an installed role is renamed, its template can be installed again.
 */
const templates = (company: Company) =>
  ROLE_TEMPLATES.map((template) => ({
    ...template,
    installed: company.roles.rows.some((role) => role.name === template.name),
  }))

function installTemplates(call: Call) {
  const { company } = call
  const { keys } = call.read(z.object({ keys: z.array(z.string()).min(1, 'اختر دوراً واحداً على الأقل.') }))
  // Keys that match no template are passed over without a refusal.
  const chosen = templates(company).filter((template) => keys.includes(template.key))
  // Worked out before anything is added, so the answer can tell new roles from those that were
  // already there.
  const fresh = chosen.filter((template) => !template.installed)
  // The permissions are copied, so a later change to the role's list cannot reach the shared
  // template.
  for (const { name, description, permissions } of fresh)
    company.roles.add({ name, description, permissions: [...permissions] })
  const created = fresh.map((template) => template.name)
  // Choosing only installed templates changes nothing and therefore leaves no entry.
  if (created.length) log(call, 'role.install', `إضافة أدوار جاهزة: ${created.join('، ')}`, { keys })
  return {
    created,
    skipped: chosen.filter((template) => template.installed).map((template) => template.name),
    rows: roles(company),
    templates: templates(company),
  }
}

const roleDraft = z.object({
  name: requiredText('اكتب اسم الدور.'),
  description: text,
  permissions: z.array(z.string()),
})

function saveRole(call: Call) {
  const { company, request } = call
  const draft = call.read(roleDraft)
  // Creating and editing share this handler. Only the path for creating ends in `/roles`; the
  // other one carries an id.
  const role = request.path.endsWith('/roles') ? undefined : company.roles.get(call.id())
  // Leaving out the edited role by identity lets it keep its name.
  if (company.roles.rows.some((other) => other !== role && other.name === draft.name))
    throw conflict('يوجد دور آخر بنفس الاسم.')
  // The id stays the same, so everybody who holds the role gets the new permissions without being
  // assigned again.
  if (role) Object.assign(role, draft)
  else company.roles.add(draft)
  log(call, role ? 'role.update' : 'role.create', `${role ? 'تعديل' : 'إنشاء'} الدور ${draft.name}`, draft)
  return { rows: roles(company) }
}

function deleteRole(call: Call) {
  const { company } = call
  const role = company.roles.get(call.id())
  // Users refer to roles by id, and removing one that is still held would leave them pointing at
  // nothing.
  if (holdersOf(company, role).length) throw conflict('لا يُحذف دور معيّن لموظفين.')
  company.roles.remove(role.id)
  // The log keeps the name, because the id alone would say nothing once the role is gone.
  log(call, 'role.delete', `حذف الدور ${role.name}`, { name: role.name })
  return { rows: roles(company) }
}
