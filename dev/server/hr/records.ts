import { z } from 'zod'
import type { Permission } from '../../../shared/session'
import { type Company, partOf } from '../company/company'
import type { Person } from '../company/records'
import { Table } from '../company/tables'
import { businessDate, timestamp } from '../company/time'
import type { Call } from '../http/call'
import { notFound } from '../http/refusal'
import { expectCurrent } from '../http/revisions'
import { hrScopes } from '../shell/auth'

/** What personnel keeps about somebody beyond name, post and salary. */
export interface PersonFile {
  phone2: string
  email: string
  address: string
  emergency_name: string
  emergency_phone: string
  notes: string
  /** A JPEG as a data address. */
  photo_data: string | null
  status: 'active' | 'suspended' | 'leave' | 'terminated'
  contract_type: string
  contract_end: string
  department_id: number | null
  manager_id: number | null
  salary_type: string
  overtime_hourly_bonus: number
  late_minute_penalty: number
  absence_daily_penalty: number
  private_info: Record<string, string>
  offboarding: { ends_on: string; reason: string; settlement: Record<string, unknown> } | null
  updated_at: string
  version: number
}

export interface Shift {
  id: number
  branch_id: number
  name: string
  /** hh:mm; a shift that ends before it starts runs into the next day. */
  starts: string
  ends: string
  /** 0 is Monday. */
  weekdays: number[]
  break_minutes: number
  grace_minutes: number
  overtime_enabled: boolean
  version: number
}

export interface AttendanceRecord {
  id: number
  person_id: number
  /** The working day, which a night shift began on. */
  date: string
  check_in_at: string
  check_out_at: string | null
  /** The command that made it; a check-out made without the server names it. */
  command_id: string
  version: number
}

interface Correction {
  id: number
  person_id: number
  attendance_id: number
  check_in: string
  check_out: string
  reason: string
  status: 'pending' | 'approved' | 'rejected'
  decision: string
  date: string
  version: number
}

export interface LeaveType {
  id: number
  name: string
  paid: boolean
  /** 40 are 20 days; null: as many as needed. */
  yearly_half_days: number | null
}

export interface Leave {
  id: number
  person_id: number
  type_id: number
  starts: string
  ends: string
  half_day: boolean
  reason: string
  status: 'pending' | 'approved' | 'rejected' | 'cancelled'
  version: number
}

interface Adjustment {
  id: number
  person_id: number
  /** YYYY-MM */
  month: string
  kind: 'allowance' | 'deduction'
  title: string
  amount: number
}

interface Document {
  id: number
  person_id: number
  title: string
  kind: string
  filename: string
  mime: string
  /** Base64. */
  content: string
  expires_on: string
  date: string
}

interface Custody {
  id: number
  person_id: number
  asset_id: number
  note: string
  returned_at: string | null
  version: number
}

export const hrOf = partOf(() => ({
  /** By person id. */
  files: new Map<number, PersonFile>(),
  departments: new Table<{ id: number; name: string; branch_id: number | null; version: number }>(),
  shifts: new Table<Shift>(),
  /** Who works in which shift from when on. */
  assignments: [] as { person_id: number; shift_id: number; effective_from: string }[],
  /** Days that differ from the shifts' weekdays. */
  calendar: new Table<{
    id: number
    branch_id: number
    on_date: string
    title: string
    working: boolean
    version: number
  }>(),
  attendance: new Table<AttendanceRecord>(),
  /** By person and date. */
  attendanceByDay: new Map<string, AttendanceRecord>(),
  corrections: new Table<Correction>(),
  leaveTypes: new Table<LeaveType>(),
  leaves: new Table<Leave>(),
  /** Half days a year by person and leave type, where they differ from the type's. */
  entitlements: new Map<string, number>(),
  adjustments: new Table<Adjustment>(),
  assets: new Table<{ id: number; name: string; code: string; branch_id: number }>(),
  custody: new Table<Custody>(),
  documents: new Table<Document>(),
  resources: new Table<{
    id: number
    person_id: number
    kind: string
    date: string
    detail: { title: string; note: string; period: string; score: number }
  }>(),
  contracts: new Table<{
    id: number
    person_id: number
    effective_from: string
    salary: number
    salary_type: string
    contract_type: string
  }>(),
  history: new Table<{ id: number; person_id: number; action: string; date: string; reference: string }>(),
  /** Whom a user with HR permissions may see, by user id. */
  scopes: new Map<number, { mode: string; department_id: number | null; version: number }>(),
  /** Rises with every command. */
  changes: { count: 0 },
}))

export const fileOf = (company: Company, person: Person): PersonFile => {
  const file = hrOf(company).files.get(person.id)
  if (!file) throw notFound('الموظف غير موجود.')
  return file
}

export const isEmployed = (company: Company, person: Person) => fileOf(company, person).status !== 'terminated'

export const personName = (company: Company, personId: number) => {
  const { name, code } = company.people.get(personId)
  return { person_id: personId, person_name: name, code }
}

/** The person behind the user's account. */
export const ownPerson = (call: Call) => call.company.people.rows.find((person) => person.employee_id === call.user.id)

/**
 * Whom the user may see: those of his branch and his HR scope. Without these permissions he sees only his own file.
 */
export function visiblePeople(call: Call, ...permissions: Permission[]): Person[] {
  const { company } = call
  const own = ownPerson(call)
  if (!call.can('hr.view') || !permissions.every((permission) => call.can(permission)))
    return own && call.can('hr.self') ? [own] : []
  const scope = hrOf(company).scopes.get(call.user.id)
  return company.people.rows.filter((person) => {
    if (!call.sees(person.branch_id)) return false
    const { department_id, manager_id } = fileOf(company, person)
    if (scope?.mode === 'department') return department_id === scope.department_id
    if (scope?.mode === 'manager') return manager_id === own?.id
    return scope?.mode !== 'self' || person === own
  })
}

/** A person that the user may act on: with this permission anybody he sees, else himself. */
export function personOf(call: Call, personId: number | null | undefined, ...permissions: Permission[]): Person {
  const person = visiblePeople(call, ...permissions).find(({ id }) => id === personId)
  if (!person) throw notFound('الموظف غير موجود أو خارج نطاق صلاحياتك.')
  return person
}

/** Marks a person's file as changed; refuses a change that was made on an older state of it. */
export function touch(company: Company, person: Person, version?: number) {
  const file = fileOf(company, person)
  if (version !== undefined) expectCurrent(version, file.version)
  file.version++
  file.updated_at = timestamp(company.now())
  return file
}

/** Changes a record; the reply names its new version. */
export function revise<Row extends { id: number; version: number }>(record: Row, change: Partial<Row>) {
  Object.assign(record, change, { version: record.version + 1 })
  return { id: record.id, version: record.version }
}

export function remember(company: Company, personId: number, action: string, reference = '') {
  hrOf(company).history.add({ person_id: personId, action, date: timestamp(company.now()), reference })
}

/** Lets the clients of a user notice that he sees other people now. */
export function changeScope(company: Company, userId: number) {
  const scopes = hrScopes(company)
  scopes.set(userId, (scopes.get(userId) ?? 0) + 1)
}

/** The fields of a command, which travel inside its payload. */
export const payloadOf = <Schema extends z.ZodType>(call: Call, schema: Schema): z.output<Schema> =>
  (call.read(z.object({ payload: schema })) as { payload: z.output<Schema> }).payload

export const today = (company: Company) => businessDate(company.now())

/** Of a branch that the user may work in. */
export function branchOf(call: Call, branchId: number) {
  const branch = call.company.branches.find(branchId)
  if (!branch?.is_active || !call.sees(branch.id)) throw notFound('الفرع غير موجود أو خارج نطاق عملك.')
  return branch
}
