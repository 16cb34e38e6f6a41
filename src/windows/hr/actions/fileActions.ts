import { baghdadToday } from '../../../../shared/baghdadTime'
import type { EmployeeDetails, EmployeeRecord, HrLookups } from '../../../api/kestav/hr'
import { GenderLabels, HrDictionary, type HrRights, toSelectOptions, wordOptions } from '../hrWords'
import type { HrActionDescriptor, HrActionField } from './hrAction'
import { employmentStates } from './requestActions'

type Person = Pick<EmployeeRecord, 'id' | 'name' | 'version' | 'status' | 'branch_id' | 'employee_id'>

const choice = { required: true, numeric: true } as const
const about = (person: Person) => ({ subject: person.name })
/** Refused when somebody else has changed the file meanwhile. */
const current = ({ id, version }: Person) => ({ person_id: id, version })
const ofBranch =
  ({ branch_id }: Person) =>
  (record: { branch_id?: number | null }) =>
    !record.branch_id || record.branch_id === branch_id

/** Without a field that the user may change: null. */
export function privateDataDescriptor(
  { person, private_info }: EmployeeDetails,
  may: HrRights,
): HrActionDescriptor | null {
  const text = (name: keyof typeof private_info, label: string): HrActionField => ({
    name,
    label,
    initial: private_info[name] ?? '',
  })
  const fields: HrActionField[] = []
  if (may('hr.documents.view')) {
    fields.push({ ...text('birth_date', 'تاريخ الميلاد'), type: 'date' }, text('national_id', 'رقم الهوية'), {
      ...text('gender', 'الجنس'),
      options: wordOptions(GenderLabels),
    })
  }
  // Who can't see the account would otherwise empty it.
  if (may('hr.payroll.prepare') && (may('hr.payroll.view') || private_info.bank_name)) {
    fields.push(text('bank_name', 'المصرف'), text('bank_account', 'الحساب المصرفي'))
  }
  if (fields.length === 0) return null
  return {
    ...about(person),
    title: 'البيانات الشخصية والمصرفية الخاصة',
    action: 'employee.update',
    financial: true,
    payload: current(person),
    fields,
  }
}

export const employmentStateDescriptor = (person: Person, may: HrRights): HrActionDescriptor => ({
  ...about(person),
  title: 'تغيير الحالة الوظيفية',
  action: 'employee.state',
  financial: true,
  payload: current(person),
  fields: [
    { name: 'status', label: 'الحالة', required: true, initial: person.status, options: employmentStates },
    { name: 'reason', label: 'سبب التغيير', required: true },
    ...loginField(person, may, { name: 'change_login', label: 'تطبيق الحالة على حساب الدخول أيضاً' }),
  ],
})

const loginField = (
  { employee_id }: Person,
  may: HrRights,
  field: Pick<HrActionField, 'name' | 'label'>,
): HrActionField[] => (employee_id && may('manage_employees') ? [{ ...field, type: 'checkbox' }] : [])

export const terminateDescriptor = (person: Person, may: HrRights): HrActionDescriptor => ({
  ...about(person),
  title: 'إنهاء الخدمة وتوثيق التسوية',
  action: 'employee.terminate',
  financial: true,
  payload: current(person),
  fields: [
    { name: 'ends_on', label: 'آخر يوم عمل', type: 'date', required: true },
    { name: 'reason', label: 'سبب إنهاء الخدمة', required: true },
    { name: 'settlement_note', label: 'ملاحظات التسوية النهائية', type: 'textarea' },
    { name: 'advance_agreement', label: 'تم توثيق اتفاق تسوية السلفة المتبقية', type: 'checkbox' },
    ...loginField(person, may, { name: 'disable_login', label: 'إيقاف حساب الدخول أيضاً' }),
  ],
})

const DOCUMENT_KINDS = {
  contract: 'عقد',
  identity: 'هوية',
  certificate: 'شهادة',
  medical: 'مستند طبي',
  other: 'أخرى',
  photo: 'صورة الموظف',
}

export const documentDescriptor = (person: Person): HrActionDescriptor => ({
  ...about(person),
  title: 'إضافة مستند خاص',
  action: 'document.create',
  payload: { person_id: person.id },
  fields: [
    { name: 'title', label: 'عنوان المستند', required: true },
    { name: 'kind', label: 'نوع المستند', required: true, options: wordOptions(DOCUMENT_KINDS) },
    { name: 'expires_on', label: 'تاريخ الانتهاء', type: 'date' },
    { name: 'content', label: 'PDF أو صورة، حتى 4 ميغابايت', type: 'file', required: true },
  ],
})

/** What the company can hand to this person. */
export const assetsFor = (person: Person, { assets }: HrLookups) =>
  assets.filter(({ branch_id }) => branch_id === person.branch_id)

export const assignAssetDescriptor = (person: Person, lookups: HrLookups): HrActionDescriptor => ({
  ...about(person),
  title: 'تسليم عهدة من الأصول',
  action: 'asset.assign',
  payload: { person_id: person.id },
  fields: [
    { ...choice, name: 'asset_id', label: 'الأصل', options: toSelectOptions(assetsFor(person, lookups)) },
    { name: 'note', label: 'حالة الأصل عند التسليم', type: 'textarea', required: true },
  ],
})

export const returnAssetDescriptor = (
  person: Person,
  { id, name, version }: EmployeeDetails['assets'][number],
): HrActionDescriptor => ({
  subject: `${name} · ${person.name}`,
  title: 'إرجاع عهدة',
  action: 'asset.return',
  payload: { custody_id: id, version },
  fields: [{ name: 'reason', label: 'حالة الأصل عند الإرجاع', required: true }],
})

export const linkAccountDescriptor = (person: Person, { accounts }: HrLookups): HrActionDescriptor => ({
  ...about(person),
  title: 'ربط حساب دخول موجود',
  action: 'employee.update',
  payload: current(person),
  fields: [
    {
      ...choice,
      name: 'employee_id',
      label: 'حساب الدخول',
      options: toSelectOptions(accounts.filter(ofBranch(person))),
    },
  ],
})

const SCOPE_MODES = {
  all: 'كل الموظفين ضمن الفروع المسموحة',
  department: 'قسم محدد',
  manager: 'المرؤوسون المباشرون',
  self: 'ملفه الشخصي فقط',
}

/** Whom the person may see in HR, by his login account. */
export function accessScopeDescriptor(
  person: Person & { employee_id: number },
  { access_scopes, departments }: HrLookups,
): HrActionDescriptor {
  const scope = access_scopes.find(({ employee_id }) => employee_id === person.employee_id)
  return {
    ...about(person),
    title: 'نطاق حساب الموظف في الموارد البشرية',
    action: 'scope.update',
    financial: true,
    payload: { employee_id: person.employee_id, version: scope?.version ?? 1 },
    fields: [
      {
        name: 'mode',
        label: 'الموظفون المسموح عرضهم وإدارتهم',
        required: true,
        initial: scope?.mode ?? 'all',
        options: wordOptions(SCOPE_MODES),
      },
      {
        name: 'department_id',
        label: 'القسم (عند اختيار قسم محدد)',
        numeric: true,
        options: toSelectOptions(departments.filter(ofBranch(person))),
      },
    ],
  }
}

export const adjustmentDescriptor = (person: Person): HrActionDescriptor => ({
  ...about(person),
  title: 'تسوية على مسير غير معتمد',
  action: 'payroll.adjustment',
  financial: true,
  payload: { person_id: person.id },
  fields: [
    { name: 'month', label: 'الشهر', type: 'month', required: true },
    {
      name: 'kind',
      label: 'نوع التسوية',
      required: true,
      options: [
        { value: 'allowance', label: 'بدل / مكافأة' },
        { value: 'deduction', label: 'استقطاع' },
      ],
    },
    { name: 'title', label: 'سبب التسوية', required: true },
    { name: 'amount', label: 'المبلغ (د.ع)', type: 'number', money: true, required: true },
  ],
})

/** The server counts in half days: 40 are 20 days. */
export const entitlementDescriptor = (
  person: Person,
  { id, name, used, remaining }: EmployeeDetails['leave_balances'][number],
): HrActionDescriptor => ({
  subject: `${name} · ${person.name}`,
  title: 'تعديل استحقاق الإجازة',
  action: 'leave.entitlement',
  payload: { ...current(person), type_id: id },
  fields: [
    {
      name: 'yearly_half_days',
      label: 'الاستحقاق السنوي بوحدات نصف يوم (40 = 20 يوم)',
      type: 'number',
      initial: String(2 * (used + (remaining ?? 0))),
      required: true,
    },
  ],
})

export const assignShiftDescriptor = (person: Person, { shifts }: HrLookups): HrActionDescriptor => ({
  ...about(person),
  title: 'تعيين وردية',
  action: 'shift.assign',
  payload: current(person),
  fields: [
    {
      ...choice,
      name: 'shift_id',
      label: 'الوردية',
      options: toSelectOptions(shifts.filter(({ branch_id }) => branch_id === person.branch_id)),
    },
    { name: 'effective_from', label: 'تاريخ السريان', type: 'date', initial: baghdadToday(), required: true },
  ],
})

export const employmentRecordDescriptor = (person: Person): HrActionDescriptor => ({
  ...about(person),
  title: 'إضافة سجل وظيفي',
  action: 'resource.record',
  payload: { person_id: person.id },
  fields: [
    {
      name: 'kind',
      label: 'نوع السجل',
      required: true,
      options: wordOptions(HrDictionary, ['review', 'goal', 'warning', 'note']),
    },
    { name: 'title', label: 'العنوان', required: true, maxLength: 150 },
    { name: 'period', label: 'فترة التقييم', maxLength: 30 },
    { name: 'score', label: 'النتيجة من 100 (للتقييم)', type: 'number', initial: '0' },
    { name: 'note', label: 'التفاصيل', type: 'textarea' },
  ],
})

export const assignInvoiceDescriptor = (person: Person): HrActionDescriptor => ({
  ...about(person),
  title: 'ربط فاتورة بموظف المبيعات',
  action: 'commission.assign',
  financial: true,
  payload: { person_id: person.id },
  fields: [{ name: 'invoice_id', label: 'رقم الفاتورة', type: 'number', required: true }],
})
