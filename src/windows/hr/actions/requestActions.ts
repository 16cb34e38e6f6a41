import { baghdadToday } from '../../../../shared/baghdadTime'
import type { EmployeeRecord, HrLookups } from '../../../api/kestav/hr'
import { HrDictionary, toSelectOptions, wordOptions } from '../hrWords'
import type { HrActionDescriptor, HrActionField } from './hrAction'

type Person = Pick<EmployeeRecord, 'id' | 'name' | 'code'>
/** The person whom a request is for, or those among whom the user chooses. */
export type RequestFor = Person | readonly Person[]

const isOne = (asked: RequestFor): asked is Person => !Array.isArray(asked)

const about = (asked: RequestFor) =>
  isOne(asked) ? { subject: asked.name, payload: { person_id: asked.id } } : { payload: {} }

const personField = (asked: RequestFor, label: (person: Person) => string): HrActionField[] =>
  isOne(asked)
    ? []
    : [
        {
          name: 'person_id',
          label: 'الموظف',
          required: true,
          numeric: true,
          options: asked.map((person) => ({ value: String(person.id), label: label(person) })),
        },
      ]

export function attendanceEventDescriptor(
  asked: RequestFor,
  event: 'check_in' | 'check_out' = 'check_in',
): HrActionDescriptor {
  const { payload, ...subject } = about(asked)
  return {
    ...subject,
    title: event === 'check_in' ? 'تسجيل حضور' : 'تسجيل انصراف',
    action: 'attendance.record',
    payload: { event, ...payload },
    fields: personField(asked, ({ name, code }) => `${name} · ${code}`),
    notice: 'يُسجَّل وقت الضغط على «حفظ».',
  }
}

export const advanceRequestDescriptor = (asked: RequestFor, month: string): HrActionDescriptor => ({
  ...about(asked),
  title: 'طلب سلفة',
  action: 'advance.request',
  fields: [
    ...personField(asked, ({ name }) => name),
    { name: 'amount', label: 'مبلغ السلفة (د.ع)', type: 'number', money: true, required: true },
    { name: 'instalments', label: 'عدد الأقساط', type: 'number', initial: '3', required: true },
    { name: 'first_month', label: 'شهر أول استقطاع', type: 'month', initial: month, required: true },
    { name: 'reason', label: 'السبب', type: 'textarea' },
  ],
})

export const leaveRequestDescriptor = (
  asked: RequestFor,
  { lookups, date }: { lookups: HrLookups | undefined; date: string },
): HrActionDescriptor => ({
  ...about(asked),
  title: 'طلب إجازة',
  action: 'leave.request',
  fields: [
    ...personField(asked, ({ name }) => name),
    {
      name: 'type_id',
      label: 'نوع الإجازة',
      required: true,
      numeric: true,
      options: toSelectOptions(lookups?.leave_types ?? []),
    },
    { name: 'starts', label: 'من', type: 'date', initial: date, required: true },
    { name: 'ends', label: 'إلى', type: 'date', initial: date, required: true },
    { name: 'half_day', label: 'نصف يوم', type: 'checkbox' },
    { name: 'reason', label: 'السبب', type: 'textarea', maxLength: 500 },
  ],
})

export type BulkMode = 'department' | 'branch' | 'shift' | 'state'

/** One change for all the ticked employees that are on the page. */
export function bulkDescriptor(
  mode: BulkMode,
  people: readonly EmployeeRecord[],
  lookups: HrLookups,
): HrActionDescriptor {
  const branchId = people.every((person) => person.branch_id === people[0]?.branch_id) ? people[0]?.branch_id : null
  const names = people.map(({ name }) => name).join('، ')
  const { title, fields } = bulkChange(mode, lookups, branchId ?? null)
  return {
    title,
    action: 'employee.bulk',
    payload: { mode, people: people.map(({ id, version }) => ({ person_id: id, version })) },
    fields: [...fields, { name: 'reason', label: 'سبب الإجراء الجماعي', required: true }],
    onlineOnly: true,
    notice: `سيطبق الإجراء على ${people.length} موظف: ${names}. راجع القائمة قبل الحفظ؛ أي تعارض يوقف المجموعة كاملة.`,
  }
}

/** `branchId` is that of all of them, or null. */
function bulkChange(
  mode: BulkMode,
  { departments, branches, shifts }: HrLookups,
  branchId: number | null,
): Pick<HrActionDescriptor, 'title' | 'fields'> {
  const choice = { required: true, numeric: true }
  switch (mode) {
    case 'department': {
      const open = departments.filter(({ branch_id }) => !branch_id || branch_id === branchId)
      return {
        title: 'نقل القسم للمحددين',
        fields: [{ ...choice, name: 'department_id', label: 'القسم', options: toSelectOptions(open) }],
      }
    }
    case 'branch':
      return {
        title: 'نقل الفرع للمحددين',
        fields: [{ ...choice, name: 'branch_id', label: 'الفرع', options: toSelectOptions(branches) }],
      }
    case 'state':
      return {
        title: 'تغيير الحالة للمحددين',
        fields: [{ name: 'status', label: 'الحالة', required: true, options: employmentStates }],
      }
    case 'shift': {
      const own = shifts.filter(({ branch_id }) => branch_id === branchId)
      return {
        title: 'تعيين وردية للمحددين',
        fields: [
          { ...choice, name: 'shift_id', label: 'الوردية', options: toSelectOptions(own) },
          { name: 'effective_from', label: 'تاريخ السريان', type: 'date', initial: baghdadToday(), required: true },
        ],
      }
    }
    default:
      return mode satisfies never
  }
}

/** What somebody who is employed can be. */
export const employmentStates = wordOptions(HrDictionary, ['active', 'suspended', 'leave'])
