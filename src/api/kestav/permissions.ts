import { z } from 'zod'
import { get, post } from './calls'
import { okEnvelope, okRows } from './schemas'

const permissionGroup = z.object({
  key: z.string(),
  title: z.string(),
  permissions: z.array(z.object({ name: z.string(), label: z.string(), sensitive: z.boolean() })),
})
export type PermissionGroup = z.infer<typeof permissionGroup>

const permissionEmployee = z.object({
  id: z.int(),
  name: z.string(),
  username: z.string().nullish(),
  role: z.string().nullable(),
  active: z.boolean(),
  branch: z.string(),
  /** Names of the roles. */
  roles: z.array(z.string()),
  /** How many exceptions from the roles the employee has. */
  overrides: z.int(),
  is_admin: z.boolean(),
})
export type PermissionEmployee = z.infer<typeof permissionEmployee>

const effectivePermission = z.object({
  name: z.string(),
  group: z.string(),
  allowed: z.boolean(),
  /** Why it is allowed or not. */
  source: z.enum(['admin', 'deny', 'grant', 'role', 'none']),
  override: z.enum(['grant', 'deny']).nullable(),
  roles: z.array(z.string()),
})
export type EffectivePermission = z.infer<typeof effectivePermission>

const employeePermissions = okEnvelope({
  employee: z.object({
    id: z.int(),
    name: z.string(),
    role: z.string().nullable(),
    active: z.boolean(),
    is_admin: z.boolean(),
  }),
  role_ids: z.array(z.int()),
  permissions: z.array(effectivePermission),
})
export type EmployeePermissions = z.infer<typeof employeePermissions>

const role = z.object({
  id: z.int(),
  name: z.string(),
  description: z.string(),
  permissions: z.array(z.string()),
  /** How many hold it. */
  employees: z.int(),
})
export type Role = z.infer<typeof role>

const roleTemplate = z.object({
  key: z.string(),
  name: z.string(),
  description: z.string(),
  permissions: z.array(z.string()),
  installed: z.boolean(),
})

const permissionAuditEntry = z.object({
  id: z.int(),
  at: z.string(),
  by: z.string(),
  action: z.string(),
  summary: z.string(),
  payload: z.record(z.string(), z.json()),
})

/** Permission name → exception; null lets the roles decide again. */
export type PermissionChanges = Record<string, 'grant' | 'deny' | null>
type RoleDraft = { name: string; description: string; permissions: string[] }

const BASE = '/api/v1/desktop/permissions'

export const permissions = {
  catalog: () => get(`${BASE}/catalog`, okEnvelope({ groups: z.array(permissionGroup) })),

  employees: () => get(`${BASE}/employees`, okRows(permissionEmployee)),

  employee: (id: number) => get(`${BASE}/employees/${id}`, employeePermissions),

  setOverrides: (id: number, changes: PermissionChanges, note = '') =>
    post(`${BASE}/employees/${id}/overrides`, employeePermissions, { changes, note }),

  /** The complete list of roles that the employee is to hold. */
  setRoles: (id: number, roleIds: number[]) =>
    post(`${BASE}/employees/${id}/roles`, employeePermissions, { role_ids: roleIds }),

  roleTemplates: () => get(`${BASE}/role-templates`, okRows(roleTemplate)),

  installTemplates: (keys: string[]) =>
    post(
      `${BASE}/role-templates/install`,
      okEnvelope({
        created: z.array(z.string()),
        /** Already there. */
        skipped: z.array(z.string()),
        rows: z.array(role),
        templates: z.array(roleTemplate),
      }),
      { keys },
    ),

  roles: () => get(`${BASE}/roles`, okRows(role)),

  /** Without an id it makes a new role. */
  saveRole: (id: number | null, draft: RoleDraft) =>
    post(id ? `${BASE}/roles/${id}` : `${BASE}/roles`, okRows(role), draft),

  deleteRole: (id: number) => post(`${BASE}/roles/${id}/delete`, okRows(role), {}),

  audit: () => get(`${BASE}/audit`, okRows(permissionAuditEntry)),
}
