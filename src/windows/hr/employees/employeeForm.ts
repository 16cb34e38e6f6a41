import { baghdadToday } from '../../../../shared/baghdadTime'
import type { EmployeeRecord, HrLookups } from '../../../api/kestav/hr'

const text = (value: string | null | undefined) => value ?? ''

/** What the form starts with; `employee` is null for a new one. */
export const employeeFormValues = (employee: EmployeeRecord | null, { branches }: HrLookups) => ({
  name: text(employee?.name),
  code: text(employee?.code),
  phone: text(employee?.phone),
  phone2: text(employee?.phone2),
  email: text(employee?.email),
  address: text(employee?.address),
  emergency_name: text(employee?.emergency_name),
  emergency_phone: text(employee?.emergency_phone),
  notes: text(employee?.notes),
  job_title: text(employee?.job_title),
  branch_id: employee?.branch_id ?? branches[0]?.id ?? null,
  department_id: employee?.department_id ?? null,
  manager_id: employee?.manager_id ?? null,
  joined_on: employee ? employee.joined_on : baghdadToday(),
  contract_type: employee?.contract_type ?? 'full_time',
  contract_end: text(employee?.contract_end),
  pay: {
    salary: employee?.salary ?? 0,
    overtime_hourly_bonus: employee?.overtime_hourly_bonus ?? 0,
    late_minute_penalty: employee?.late_minute_penalty ?? 0,
    absence_daily_penalty: employee?.absence_daily_penalty ?? 0,
    salary_type: employee?.salary_type ?? 'monthly',
  },
  /** From when on changed terms of pay count. */
  effective_from: baghdadToday(),
})
export type EmployeeFormValues = ReturnType<typeof employeeFormValues>

/** The server leaves pay out of the records of people whose pay the user may not see. */
export const hasPayRights = (employee: EmployeeRecord | null, { permissions }: HrLookups): boolean =>
  permissions.includes('hr.payroll.prepare') &&
  (employee === null || (employee.status !== 'terminated' && employee.salary !== undefined))

/** Dates that the user can't change now are none of his problems. */
export function employeeFormProblem(
  { name, email, branch_id, joined_on, effective_from }: EmployeeFormValues,
  datesLocked: boolean,
): string | null {
  if (!name.trim()) return 'اكتب الاسم الكامل'
  if (email && !/^[^\s@]+@[^\s@]+$/.test(email)) return 'البريد الإلكتروني غير صحيح'
  if (branch_id === null) return 'اختر الفرع'
  if (datesLocked) return null
  if (!joined_on) return 'اختر تاريخ التعيين'
  return effective_from ? null : 'اختر تاريخ سريان التعديل المالي'
}

type Rights = { pay: boolean; online: boolean }

/**
 * The command that saves the form. Without the server only what the host may keep on the device goes along: one field
 * more, and the command would fail.
 */
export function employeeCommand(
  employee: EmployeeRecord | null,
  { pay, effective_from, ...values }: EmployeeFormValues,
  rights: Rights,
) {
  const payload: Record<string, unknown> = { ...values }
  if (!employee && !values.code) delete payload.code
  if (rights.pay && rights.online) {
    Object.assign(payload, pay, { effective_from: employee ? effective_from : values.joined_on })
  }
  if (employee) Object.assign(payload, { person_id: employee.id, version: employee.version })
  const withheld = [
    ...(rights.pay ? [] : ['contract_type', 'contract_end', ...(employee ? ['joined_on'] : [])]),
    ...(rights.online ? [] : ['contract_type', 'contract_end', 'manager_id']),
    ...(!rights.online && employee ? ['branch_id', 'joined_on'] : []),
  ]
  for (const name of withheld) delete payload[name]
  return { action: employee ? 'employee.update' : 'employee.create', payload }
}
