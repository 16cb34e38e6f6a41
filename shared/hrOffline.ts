import { z } from 'zod'
import { jsonValueSchema, uuidSchema } from './ipc'
import type { Permission } from './session'

/** One change of the staff's data. Its id stays the same however often it is sent. */
export const hrCommandSchema = z.strictObject({
  id: uuidSchema,
  action: z.string().min(1).max(80),
  payload: z.record(z.string(), jsonValueSchema),
})
export type HrCommand = z.infer<typeof hrCommandSchema>

const recordId = z.int().min(1)
const date = z.iso.date()
const time = z.iso.datetime()
const detail = z.string().max(1_000).optional()

const employee = {
  name: z.string().trim().min(1).max(150),
  code: detail,
  phone: detail,
  phone2: detail,
  email: detail,
  address: detail,
  emergency_name: detail,
  emergency_phone: detail,
  notes: detail,
  job_title: detail,
  department_id: recordId.nullable().optional(),
}

/** What may wait on the device for the server, in exactly these forms: one field more and it needs the server. */
const localPayloads: Record<string, { needs: Permission[]; payload: z.ZodType }> = {
  'employee.create': {
    needs: ['hr.employees.create'],
    payload: z.strictObject({ ...employee, joined_on: date, branch_id: recordId }),
  },
  'employee.update': {
    needs: ['hr.employees.edit'],
    payload: z.strictObject({ ...employee, name: employee.name.optional(), person_id: recordId, version: recordId }),
  },
  'attendance.record': {
    needs: ['hr.attendance.record', 'hr.self'],
    payload: z.strictObject({
      person_id: recordId,
      event: z.enum(['check_in', 'check_out']),
      occurred_at: time,
      shift_version: z.int().min(0).optional(),
      shift_id: recordId.nullable().optional(),
      attendance_id: recordId.optional(),
      check_in_command_id: uuidSchema.optional(),
      source: z.literal('offline').optional(),
    }),
  },
  'leave.request': {
    needs: ['hr.leave.manage', 'hr.self'],
    payload: z.strictObject({
      person_id: recordId,
      type_id: recordId,
      starts: date,
      ends: date,
      half_day: z.boolean().optional(),
      reason: z.string().max(500).optional(),
    }),
  },
  'attendance.correction_request': {
    needs: ['hr.attendance.record', 'hr.self'],
    payload: z.strictObject({
      person_id: recordId,
      attendance_id: recordId,
      attendance_version: recordId,
      check_in: time,
      check_out: z.union([time, z.literal('')]).optional(),
      reason: z.string().min(1).max(500),
    }),
  },
  'resource.record': {
    needs: ['hr.resources.manage'],
    payload: z.strictObject({
      person_id: recordId,
      kind: z.enum(['review', 'goal', 'warning', 'note']),
      title: z.string().min(1).max(150),
      note: z.string().max(2_000).optional(),
      period: z.string().max(30).optional(),
      score: z.int().min(0).max(100).optional(),
    }),
  },
}

/** Whether the command may be kept on the device while the server is away. */
export function offlineHRAllowed({ action, payload }: HrCommand, permissions: readonly Permission[]): boolean {
  const local = Object.hasOwn(localPayloads, action) ? localPayloads[action] : undefined
  if (!local?.needs.some((key) => permissions.includes(key))) return false
  return local.payload.safeParse(payload).success
}

const HR_ACTION_LABELS: Record<string, string> = {
  'employee.create': 'إضافة ملف موظف',
  'employee.update': 'تعديل ملف موظف',
  'employee.bulk': 'إجراء جماعي للموظفين',
  'attendance.record': 'حدث دوام',
  'attendance.correction_request': 'طلب تصحيح حضور',
  'attendance.correction_decide': 'قرار تصحيح حضور',
  'leave.request': 'طلب إجازة',
  'resource.record': 'سجل وظيفي',
  'payroll.pay': 'تأكيد صرف راتب',
  'payroll.decide': 'تأكيد مسير الرواتب',
  'advance.pay': 'تأكيد صرف سلفة',
  'advance.decide': 'قرار سلفة',
  'commission.pay': 'صرف عمولة',
  'commission.approve': 'اعتماد عمولة',
  'commission.change': 'تسوية عمولة',
  'commission.policy': 'سياسة عمولة',
  'commission.assign': 'ربط فاتورة بيع',
  'document.create': 'مستند موظف',
  'calendar.save': 'تقويم العمل',
}

/** The line under which the command stands in the list of local operations. */
export function hrCommandLabel({ action, payload }: HrCommand): string {
  const label = Object.hasOwn(HR_ACTION_LABELS, action) ? HR_ACTION_LABELS[action] : 'عملية موارد بشرية'
  return payload.person_id ? `${label} #${payload.person_id}` : `${label}`
}
