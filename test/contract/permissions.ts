import { expect } from 'vitest'
import { PERMISSIONS } from '../../shared/session'
import { auth } from '../../src/api/kestav/auth'
import { permissions } from '../../src/api/kestav/permissions'
import type { Contract } from './world'

const CASHIER = 2

export const permissionsContract: Contract<typeof permissions> = {
  async catalog() {
    const { groups } = await permissions.catalog()
    const names = groups.flatMap((group) => group.permissions.map((permission) => permission.name))
    expect(names.toSorted()).toEqual([...PERMISSIONS].sort())
  },
  async employees({ signIn }) {
    expect((await permissions.employees()).rows[0]).toMatchObject({ username: 'zainab.k', is_admin: true })
    await signIn('ali.h')
    await expect(permissions.employees()).rejects.toMatchObject({ kind: 'forbidden' })
  },
  async employee() {
    const { permissions: held, role_ids } = await permissions.employee(CASHIER)
    const sourceOf = (name: string) => held.find((permission) => permission.name === name)?.source
    expect(role_ids).toHaveLength(1)
    expect([sourceOf('view_pos'), sourceOf('return_orders'), sourceOf('finance.view')]).toEqual([
      'role',
      'grant',
      'none',
    ])
  },
  async setOverrides({ signIn }) {
    await permissions.setOverrides(CASHIER, { view_pos: 'deny', return_orders: null, 'hr.view': 'grant' })
    await signIn('ali.h')
    const held = (await auth.session()).permissions
    expect(['view_pos', 'return_orders', 'hr.view'].map((name) => held.includes(name as never))).toEqual([
      false,
      false,
      true,
    ])
  },
  async setRoles() {
    expect((await permissions.setRoles(CASHIER, [2, 3])).role_ids).toEqual([2, 3])
    await expect(permissions.setRoles(1, [2])).rejects.toMatchObject({ kind: 'conflict' })
  },
  async roleTemplates() {
    const { rows } = await permissions.roleTemplates()
    expect(rows.filter((template) => !template.installed).map((template) => template.key)).toEqual(['auditor'])
  },
  async installTemplates() {
    const { created, skipped, templates } = await permissions.installTemplates(['auditor', 'cashier'])
    expect([created, skipped]).toEqual([['مدقق'], ['كاشير']])
    expect(templates.every((template) => template.installed)).toBe(true)
  },
  roles: async () => expect((await permissions.roles()).rows[0]).toMatchObject({ name: 'كاشير', employees: 3 }),
  async saveRole() {
    const draft = { name: 'متدرب', description: '', permissions: ['view_pos'] }
    const made = (await permissions.saveRole(null, draft)).rows.at(-1)
    expect(made).toMatchObject(draft)
    const { rows } = await permissions.saveRole(made?.id ?? 0, { ...draft, permissions: [] })
    expect(rows.at(-1)?.permissions).toEqual([])
    await expect(permissions.saveRole(null, draft)).rejects.toMatchObject({ kind: 'conflict' })
  },
  async deleteRole() {
    await expect(permissions.deleteRole(1)).rejects.toMatchObject({ kind: 'conflict' })
    const made = (await permissions.saveRole(null, { name: 'متدرب', description: '', permissions: [] })).rows.at(-1)
    const { rows } = await permissions.deleteRole(made?.id ?? 0)
    expect(rows.some((role) => role.id === made?.id)).toBe(false)
  },
  async audit() {
    expect((await permissions.audit()).rows).toEqual([])
    await permissions.setRoles(CASHIER, [])
    expect((await permissions.audit()).rows[0]).toMatchObject({ by: 'زينب كاظم', action: 'employee.roles' })
  },
}
