import { expect, test } from 'vitest'
import type { Permission } from '../../shared/session'
import { permittedWindows } from './windowAccess'

test.each<{ name: string; permissions: Permission[]; windows: string[] }>([
  { name: 'nobody is without the branches', permissions: [], windows: ['branches'] },
  {
    name: 'the audit alone opens the products',
    permissions: ['inventory.audit.view'],
    windows: ['products', 'branches'],
  },
  {
    name: 'one right may open several, in display order',
    permissions: ['can_manage_inventory'],
    windows: ['purchases', 'products', 'branches', 'catalog', 'productLinks'],
  },
])('$name', ({ permissions, windows }) => expect(permittedWindows(permissions)).toEqual(windows))
