import { expect, test } from 'vitest'
import { hrCommandSchema, offlineHRAllowed } from '../../../../shared/hrOffline'
import type { EmployeeRecord, HrLookups, HrWorkspaceRow, RecruitmentApplication } from '../../../api/kestav/hr'
import { employmentRecordDescriptor } from './fileActions'
import {
  filledIn,
  type HrActionDescriptor,
  type HrFieldValues,
  hrActionPayload,
  initialValues,
  missingFields,
} from './hrAction'
import { isAttachable } from './readAttachment'
import { recordActions } from './recordActions'
import { convertApplicantDescriptor } from './recruitmentActions'
import { attendanceEventDescriptor, bulkDescriptor, leaveRequestDescriptor } from './requestActions'

const now = new Date('2025-03-01T05:30:00Z')
const person = {
  id: 7,
  name: 'زهراء علي',
  code: 'E-007',
  version: 3,
  status: 'active',
  branch_id: 1,
  employee_id: null,
}
const lookups: HrLookups = {
  calendar: [],
  permissions: [],
  branches: [{ id: 1, name: 'الكرادة' }],
  departments: [
    { id: 1, name: 'المبيعات', branch_id: null, version: 1 },
    { id: 2, name: 'المخزن', branch_id: 2, version: 1 },
  ],
  shifts: [],
  leave_types: [{ id: 4, name: 'سنوية', paid: true, yearly_half_days: 42 }],
  treasury_accounts: [],
  accounts: [],
  assets: [],
  access_scopes: [],
}
const row = (fields: object): HrWorkspaceRow => ({ id: 5, person_id: 7, person_name: person.name, code: '', ...fields })
const everything = () => true

const fill = (descriptor: HrActionDescriptor, values: HrFieldValues = {}, online = true) =>
  hrActionPayload(descriptor, { ...initialValues(descriptor.fields), ...values }, { attachment: null, online, now })

test('values travel as the server wants them', () => {
  const descriptor: HrActionDescriptor = {
    title: '',
    action: 'shift.create',
    payload: { version: 1, note: 'fixed' },
    fields: [
      { name: 'note', label: '' },
      { name: 'count', label: '', type: 'number' },
      { name: 'choice', label: '', numeric: true, options: [] },
      { name: 'ticked', label: '', type: 'checkbox' },
      { name: 'days', label: '', type: 'weekdays' },
      { name: 'from', label: '', type: 'datetime-local' },
      { name: 'to', label: '', type: 'datetime-local' },
    ],
  }
  expect(fill(descriptor, { note: 'typed', days: [4, 0], from: '2025-03-01T08:30' })).toEqual({
    version: 1,
    note: 'typed',
    count: 0,
    choice: 0,
    ticked: false,
    days: [4, 0],
    from: '2025-03-01T05:30:00.000Z',
    to: '',
  })
})

const correction = recordActions(
  'attendance',
  row({ version: 2, check_in_at: '2025-03-01T06:10:00Z', check_out_at: null }),
  everything,
  lookups,
)[1]?.descriptor as HrActionDescriptor

test.each<[string, HrActionDescriptor, HrFieldValues]>([
  ['check-in', attendanceEventDescriptor([person]), { person_id: '7' }],
  ['check-out', attendanceEventDescriptor(person, 'check_out'), {}],
  [
    'leave',
    leaveRequestDescriptor(person, { lookups, date: '2025-03-02' }),
    { type_id: '4', half_day: true, reason: 'ظرف' },
  ],
  ['correction request', correction, { reason: 'نسيت البصمة' }],
  ['employment record', employmentRecordDescriptor(person), { kind: 'review', title: 'تقييم' }],
])('a %s may wait on the device for the server', (_name, descriptor, values) => {
  const payload = fill(descriptor, values, false)
  const command = hrCommandSchema.parse({ id: crypto.randomUUID(), action: descriptor.action, payload })
  expect(offlineHRAllowed(command, ['hr.attendance.record', 'hr.leave.manage', 'hr.resources.manage'])).toBe(true)
})

test('an event counts from the moment of saving', () => {
  const descriptor = attendanceEventDescriptor(person)
  expect(fill(descriptor)).toEqual({ event: 'check_in', person_id: 7, occurred_at: now.toISOString() })
  expect(fill(descriptor, {}, false)).toMatchObject({ source: 'offline' })
})

test.each([
  ['a moment later', { occurred_at: '2025-03-01T05:31:00Z', source: 'offline' }, true],
  ['after the first try has changed the record', { version: 4 }, true],
  ['the next day', { occurred_at: '2025-03-02T05:30:00Z' }, false],
  ['for somebody else', { person_id: 8 }, false],
])('pressed again %s, is it the same change?', (_name, fields, isSame) => {
  const payload = { person_id: 7, version: 3, event: 'check_in', occurred_at: '2025-03-01T05:30:00Z' }
  const text = (payload: object) => filledIn({ action: 'attendance.record', payload: { ...payload } })
  expect(text({ ...payload, ...fields }) === text(payload)).toBe(isSame)
})

test.each<[Parameters<typeof recordActions>[0], string, object, string[]]>([
  ['payroll', 'draft', { status: 'draft', remaining: 9 }, ['إعادة احتساب', 'مراجعة']],
  ['payroll', 'reviewed', { status: 'reviewed', remaining: 9 }, ['إعادة احتساب', 'اعتماد']],
  ['payroll', 'approved', { status: 'approved', remaining: 9 }, ['صرف']],
  ['payroll', 'paid in full', { status: 'approved', remaining: 0 }, []],
  ['commissions', 'pending', { source: 'hr', status: 'pending', remaining: 9 }, ['اعتماد']],
  ['commissions', 'approved', { source: 'hr', status: 'approved', remaining: 9 }, ['صرف']],
  ['commissions', 'approved but changed', { source: 'hr', status: 'approved', remaining: 9, has_changes: true }, []],
  ['commissions', 'old', { source: 'legacy', status: 'paid' }, ['نقل للمراجعة']],
  ['commissions', 'old and approved', { source: 'legacy', status: 'approved' }, []],
  ['attendance', 'without a record', { id: null }, []],
  ['attendance', 'recorded', {}, ['تصحيح', 'طلب تصحيح']],
  ['leave', 'approved', { status: 'approved' }, ['إلغاء الإجازة']],
  ['advances', 'pending', { status: 'pending' }, ['مراجعة الطلب']],
])('%s, %s', (tab, _state, fields, labels) => {
  expect(recordActions(tab, row(fields), everything, lookups).map(({ label }) => label)).toEqual(labels)
  expect(recordActions(tab, row(fields), () => false, lookups)).toEqual([])
})

test('employees of two branches share only the departments of the company', () => {
  const people = [person, { ...person, id: 8, branch_id: 2 }] as EmployeeRecord[]
  const [department] = bulkDescriptor('department', people, lookups).fields
  expect(department?.options).toEqual([{ value: '1', label: 'المبيعات' }])
})

test("an applicant's answers fill in what they can", () => {
  const field = { type: 'short_text', description: '', required: true, options: [], max_length: 255 }
  const rest = { ...field, max_file_kb: 1, minimum: null, maximum: null, order: 0 }
  const application: RecruitmentApplication = {
    id: 3,
    link_id: 2,
    status: 'accepted',
    note: '',
    version: 4,
    person_id: null,
    date: '',
    files: [],
    fields: [
      { ...rest, key: 'a', label: 'Full Name' },
      { ...rest, key: 'b', label: 'أرقام الهاتف' },
    ],
    answers: { a: 'نبأ وليد', b: ['0770', '0780'] },
  }
  const descriptor = convertApplicantDescriptor(application, { forms: [], links: [] }, lookups)
  expect(missingFields(descriptor.fields, initialValues(descriptor.fields)).map(({ name }) => name)).toEqual([
    'branch_id',
    'job_title',
    'joined_on',
  ])
  expect(fill(descriptor, { branch_id: '1' })).toEqual({
    application_id: 3,
    version: 4,
    employee: { name: 'نبأ وليد', phone: '', email: '', branch_id: 1, job_title: '', joined_on: '' },
  })
})

test('documents are PDF files or pictures of up to 4 MiB', () => {
  expect(isAttachable({ size: 4_194_304, type: 'image/png' })).toBe(true)
  expect(isAttachable({ size: 4_194_305, type: 'image/png' })).toBe(false)
  expect(isAttachable({ size: 1, type: 'image/gif' })).toBe(false)
})
