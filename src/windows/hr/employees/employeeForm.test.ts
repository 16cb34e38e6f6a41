import { expect, test } from 'vitest'
import { hrCommandSchema, offlineHRAllowed } from '../../../../shared/hrOffline'
import type { EmployeeRecord, HrLookups } from '../../../api/kestav/hr'
import { employeeCommand, employeeFormValues, hasPayRights } from './employeeForm'

const lookups = { branches: [{ id: 3, name: 'البصرة' }], permissions: ['hr.payroll.prepare'] } as unknown as HrLookups
const employee = {
  id: 7,
  version: 4,
  name: 'زهراء علي',
  code: 'E-7',
  status: 'active',
  branch_id: 1,
  department_id: null,
  manager_id: 1,
  joined_on: '2024-01-01',
  contract_type: 'full_time',
  salary: 900_000,
} as EmployeeRecord

const PAY = ['salary', 'salary_type', 'overtime_hourly_bonus', 'late_minute_penalty', 'absence_daily_penalty']

test.each([
  {
    name: 'a new employee',
    who: null,
    online: true,
    pay: true,
    sent: [...PAY, 'effective_from', 'contract_type'],
    not: ['code'],
  },
  {
    name: 'an edit',
    who: employee,
    online: true,
    pay: true,
    sent: [...PAY, 'code', 'joined_on', 'manager_id'],
    not: [],
  },
  {
    name: 'an edit without pay rights',
    who: employee,
    online: true,
    pay: false,
    sent: ['manager_id', 'branch_id'],
    not: [...PAY, 'effective_from', 'contract_type', 'contract_end', 'joined_on'],
  },
])('$name: what is sent', ({ who, online, pay, sent, not }) => {
  const values = { ...employeeFormValues(who, lookups), ...(who && { code: '' }) }
  const { payload } = employeeCommand(who, values, { online, pay })
  expect(Object.keys(payload)).toEqual(expect.arrayContaining(sent))
  for (const name of not) expect(payload).not.toHaveProperty(name)
})

test.each([
  ['a new employee', null],
  ['an edit', employee],
])('%s may wait on the device, whoever makes it', (_name, who) => {
  const values = { ...employeeFormValues(who, lookups), name: 'زهراء علي' }
  for (const pay of [true, false]) {
    const command = employeeCommand(who, values, { online: false, pay })
    const checked = hrCommandSchema.parse({ id: crypto.randomUUID(), ...command })
    expect(offlineHRAllowed(checked, ['hr.employees.create', 'hr.employees.edit'])).toBe(true)
  }
})

test('terms of pay are changed only by who may see them, and not after the end', () => {
  expect(hasPayRights(employee, lookups)).toBe(true)
  expect(hasPayRights({ ...employee, salary: undefined }, lookups)).toBe(false)
  expect(hasPayRights({ ...employee, status: 'terminated' }, lookups)).toBe(false)
  expect(hasPayRights(null, { ...lookups, permissions: [] })).toBe(false)
})
