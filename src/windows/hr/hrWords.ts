import type { Permission } from '../../../shared/session'
import type { HrWorkspaceTab } from '../../api/kestav/hr'
import { wordLabel } from '../../ui/wordLabel'

/** Every word that the staff's records use for a state or a kind; the history is spelled out with it, too. */
export const HrDictionary: Readonly<Record<string, string>> = {
  active: 'نشط',
  suspended: 'موقوف',
  terminated: 'منتهي الخدمة',
  leave: 'إجازة',
  present: 'حاضر',
  late: 'متأخر',
  absent: 'غائب',
  scheduled: 'لم يبدأ الدوام',
  unscheduled: 'بدون وردية',
  holiday: 'عطلة',
  cancelled: 'ملغى',
  pending: 'بانتظار الموافقة',
  queued: 'بانتظار المزامنة',
  approved: 'معتمد',
  rejected: 'مرفوض',
  draft: 'مسودة',
  reviewed: 'مراجع',
  paid: 'مصروف',
  void: 'ملغى',
  adjustment: 'تسوية تحتاج مراجعة',
  repaying: 'قيد التسديد',
  repaid: 'مسدد',
  monthly: 'شهري',
  weekly: 'أسبوعي',
  daily: 'يومي',
  hourly: 'بالساعة',
  commission: 'عمولات فقط',
  monthly_commission: 'راتب وعمولات',
  full_time: 'دوام كامل',
  part_time: 'دوام جزئي',
  temporary: 'مؤقت',
  review: 'تقييم أداء',
  goal: 'هدف',
  warning: 'إجراء إداري',
  note: 'ملاحظة',
  employee: 'الموظف',
  create: 'إضافة',
  update: 'تعديل',
  payroll: 'الرواتب',
  pay: 'صرف',
  prepare: 'احتساب',
  attendance: 'الدوام',
  check_in: 'حضور',
  check_out: 'انصراف',
  shift: 'الوردية',
  assign: 'تعيين',
  department: 'القسم',
  resource: 'الملف الوظيفي',
  request: 'طلب',
  correct: 'تصحيح',
  advance: 'السلفة',
  leave_type: 'نوع الإجازة',
}
export const hrLabel = (word: string): string => wordLabel(HrDictionary, word)

export const ApplicantStatusLabels = {
  new: 'جديد',
  reviewing: 'قيد المراجعة',
  interview: 'مقابلة',
  accepted: 'مقبول',
  rejected: 'مرفوض',
  deferred: 'مؤجل',
}

export const CommissionTypeLabels = {
  fixed: 'مبلغ لكل فاتورة',
  sales: 'نسبة من المبيعات',
  profit: 'نسبة من الربح',
  product: 'نسبة لمنتج محدد',
  target: 'مكافأة تحقيق هدف شهري',
  tiered: 'شرائح المبيعات الشهرية',
}

export const FormFieldTypeLabels = {
  short_text: 'نص قصير',
  long_text: 'نص طويل',
  number: 'رقم',
  phone: 'هاتف',
  email: 'بريد إلكتروني',
  date: 'تاريخ',
  single: 'اختيار واحد',
  multiple: 'اختيارات متعددة',
  dropdown: 'قائمة',
  file: 'ملف',
  image: 'صورة',
  heading: 'عنوان قسم',
  description: 'وصف',
  consent: 'موافقة',
}

export const GenderLabels = {
  male: 'ذكر',
  female: 'أنثى',
  other: 'آخر',
}

export const HrTabs = [
  { id: 'employees', label: 'الموظفون', permission: 'hr.view' },
  { id: 'attendance', label: 'الحضور والدوام', permission: 'hr.attendance.view' },
  { id: 'payroll', label: 'الرواتب', permission: 'hr.payroll.view' },
  { id: 'advances', label: 'السلف والعمولات', permission: 'hr.advance.view' },
  { id: 'leave', label: 'الإجازات', permission: 'hr.leave.manage' },
  { id: 'resources', label: 'إدارة الموارد', permission: 'hr.resources.manage' },
] as const satisfies { id: 'employees' | HrWorkspaceTab; label: string; permission: Permission }[]
export type HrTab = (typeof HrTabs)[number]['id']

/** The notices that wait for somebody's decision. */
export const HrRequestKinds = ['leave', 'advance', 'correction', 'payroll_review', 'applicant']

/** The words of a label table as the options of a choice. */
export const wordOptions = (labels: Readonly<Record<string, string>>, words = Object.keys(labels)) =>
  words.map((value) => ({ value, label: wordLabel(labels, value) }))

/** Records as the options of a choice. */
export const toSelectOptions = (records: readonly { id: number; name: string }[]) =>
  records.map(({ id, name }) => ({ value: String(id), label: name }))

/** What the user may do, by the session's keys. */
export type HrRights = (...anyOf: Permission[]) => boolean
