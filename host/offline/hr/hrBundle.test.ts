import { expect, test } from 'vitest'
import type { Permission, Session } from '../../../shared/session'
import { downloadHrBundle } from './hrBundle'

const state = { revision: 'r', scope_revision: 's' }
const page = { rows: [], page: 1, page_size: 100, total: 0, total_pages: 1 }

test.each<[Permission[], string[]]>([
  [[], []],
  [['hr.attendance.view'], ['attendance']],
  [['hr.payroll.view'], ['payroll']],
  [['hr.leave.manage'], ['leave']],
  [
    ['hr.advance.view', 'hr.resources.manage', 'hr.commission.view'],
    ['advances', 'resources', 'commissions'],
  ],
  // Everybody finds out about oneself; the records are the managers'.
  [['hr.self'], ['attendance', 'payroll', 'leave', 'advances', 'commissions']],
])('with %j the device asks for %j and for no other list', async (permissions, lists) => {
  const asked = new Set<unknown>()
  await downloadHrBundle(
    async ({ path, query }) => {
      if (path.endsWith('/workspace')) asked.add(query?.tab)
      return path.endsWith('/workspace') ? page : { ...state, directory: page, details: [] }
    },
    { permissions } as Session,
    Date.now(),
  )
  expect([...asked]).toEqual(lists)
})
