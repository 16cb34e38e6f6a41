import type { HrLookups } from '../../../api/kestav/hr'
import { toSelectOptions } from '../hrWords'
import type { HrActionDescriptor, HrActionField } from './hrAction'

const branchField = ({ branches }: HrLookups): HrActionField => ({
  name: 'branch_id',
  label: 'الفرع',
  required: true,
  numeric: true,
  options: toSelectOptions(branches),
})

export const preparePayrollDescriptor = (lookups: HrLookups, month: string): HrActionDescriptor => ({
  title: 'إعداد مسير الرواتب',
  action: 'payroll.prepare',
  financial: true,
  fields: [
    branchField(lookups),
    { name: 'month', label: 'فترة الرواتب', type: 'month', initial: month, required: true },
  ],
})

export const createShiftDescriptor = (lookups: HrLookups): HrActionDescriptor => ({
  title: 'إضافة وردية دوام',
  action: 'shift.create',
  fields: [
    branchField(lookups),
    { name: 'name', label: 'اسم الوردية', required: true },
    { name: 'starts', label: 'بداية الدوام', type: 'time', required: true },
    { name: 'ends', label: 'نهاية الدوام', type: 'time', required: true },
    { name: 'weekdays', label: 'أيام العمل', type: 'weekdays', required: true },
    { name: 'break_minutes', label: 'الاستراحة بالدقائق', type: 'number', initial: '0', required: true },
    { name: 'grace_minutes', label: 'السماح بالدقائق', type: 'number', initial: '0', required: true },
    { name: 'overtime_enabled', label: 'احتساب الوقت الإضافي', type: 'checkbox' },
  ],
})

export const createDepartmentDescriptor = (lookups: HrLookups): HrActionDescriptor => ({
  title: 'إضافة قسم',
  action: 'department.create',
  fields: [branchField(lookups), { name: 'name', label: 'اسم القسم', required: true }],
})

export const createLeaveTypeDescriptor = (): HrActionDescriptor => ({
  title: 'إعداد نوع إجازة',
  action: 'leave_type.create',
  fields: [
    { name: 'name', label: 'اسم نوع الإجازة', required: true },
    { name: 'paid', label: 'إجازة مدفوعة', type: 'checkbox', initial: true },
    { name: 'yearly_half_days', label: 'الرصيد السنوي بوحدات نصف يوم', type: 'number', required: true },
  ],
})
