import { expect, test } from 'vitest'
import { stockCommandAllowed } from './recovery'
import type { Permission, Session } from './session'

const keeper: Permission[] = ['can_manage_inventory', 'edit_current_stock']
const may = (path: string, permissions: Permission[] = keeper, role = 'stock', business_type = 'wholesale') =>
  stockCommandAllowed(
    { user: { role }, tenant: { business_type }, permissions } as Session,
    `/api/v1/desktop/stock-operations/${path}`,
  )

test('who may send which stock command', () => {
  expect(may('branch/transfers')).toBe(true)
  expect(may('branch/transfers/3/receive')).toBe(true)
  expect(may('branch/transfers/3/approve')).toBe(true)
  expect(may('branch/transfers/3/send')).toBe(false)
  expect(may('branch/transfers/3/send', keeper, 'admin')).toBe(true)
  expect(may('storage/transfers/3/send')).toBe(true)
  expect(may('branch/rules')).toBe(false)
  expect(may('branch/rules', ['can_manage_inventory', 'edit_product'])).toBe(true)
  expect(may('writeoffs/3/reverse')).toBe(false)
  expect(may('writeoffs/3/reverse', [...keeper, 'finance.approve', 'finance.view'])).toBe(true)
  expect(may('warehouse/transfers')).toBe(false)
  expect(may('warehouse/transfers', [...keeper, 'wholesale_warehouses'])).toBe(true)
  expect(may('warehouse/transfers', keeper, 'admin', 'retail')).toBe(false)
  expect(may('branch/everything', keeper, 'admin')).toBe(false)
})
