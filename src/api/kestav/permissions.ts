import { z } from 'zod'
import { apiRequest } from '../request'
import { okEnvelope } from './schemas'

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
export type RoleTemplate = z.infer<typeof roleTemplate>

const permissionAuditEntry = z.object({
  id: z.int(),
  at: z.string(),
  by: z.string(),
  action: z.string(),
  summary: z.string(),
  payload: z.record(z.string(), z.json()),
})
export type PermissionAuditEntry = z.infer<typeof permissionAuditEntry>

/** Permission name → exception; null lets the roles decide again. */
export type PermissionChanges = Record<string, 'grant' | 'deny' | null>
export type RoleDraft = { name: string; description: string; permissions: string[] }

const PERMISSIONS_PATH = '/api/v1/desktop/permissions'
const rows = <Row extends z.ZodType>(row: Row) => okEnvelope({ rows: z.array(row) })

export const permissions = {
  catalog: () =>
    apiRequest(
      { method: 'GET', path: `${PERMISSIONS_PATH}/catalog` },
      okEnvelope({ groups: z.array(permissionGroup) }),
    ),

  employees: () => apiRequest({ method: 'GET', path: `${PERMISSIONS_PATH}/employees` }, rows(permissionEmployee)),

  employee: (id: number) =>
    apiRequest({ method: 'GET', path: `${PERMISSIONS_PATH}/employees/${id}` }, employeePermissions),

  setOverrides: (id: number, changes: PermissionChanges, note = '') =>
    apiRequest(
      { method: 'POST', path: `${PERMISSIONS_PATH}/employees/${id}/overrides`, body: { changes, note } },
      employeePermissions,
    ),

  /** The complete list of roles that the employee is to hold. */
  setRoles: (id: number, roleIds: number[]) =>
    apiRequest(
      { method: 'POST', path: `${PERMISSIONS_PATH}/employees/${id}/roles`, body: { role_ids: roleIds } },
      employeePermissions,
    ),

  roleTemplates: () => apiRequest({ method: 'GET', path: `${PERMISSIONS_PATH}/role-templates` }, rows(roleTemplate)),

  installTemplates: (keys: string[]) =>
    apiRequest(
      { method: 'POST', path: `${PERMISSIONS_PATH}/role-templates/install`, body: { keys } },
      okEnvelope({
        created: z.array(z.string()),
        /** Already there. */
        skipped: z.array(z.string()),
        rows: z.array(role),
        templates: z.array(roleTemplate),
      }),
    ),

  roles: () => apiRequest({ method: 'GET', path: `${PERMISSIONS_PATH}/roles` }, rows(role)),

  /** Without an id it makes a new role. */
  saveRole: (id: number | null, draft: RoleDraft) =>
    apiRequest(
      {
        method: 'POST',
        path: id ? `${PERMISSIONS_PATH}/roles/${id}` : `${PERMISSIONS_PATH}/roles`,
        body: { ...draft },
      },
      rows(role),
    ),

  deleteRole: (id: number) =>
    apiRequest({ method: 'POST', path: `${PERMISSIONS_PATH}/roles/${id}/delete`, body: {} }, rows(role)),

  audit: () => apiRequest({ method: 'GET', path: `${PERMISSIONS_PATH}/audit` }, rows(permissionAuditEntry)),
}
