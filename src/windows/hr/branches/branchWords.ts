import type { CashTransferStatus } from '../../../api/kestav/branchCash'
import type { DistributionSession, ExpenseSplitRule } from '../../../api/kestav/branches'
import type { Tone } from '../../../ui/tones'

export const CashTransferTabs = [
  { id: 'open', label: 'بانتظار الإجراء' },
  { id: 'completed', label: 'مكتملة' },
  { id: 'closed', label: 'مرفوضة / ملغاة' },
] as const
export type CashTransferTab = (typeof CashTransferTabs)[number]['id']

export const CashTransferStatusTones: Record<CashTransferStatus, Tone> = {
  pending: 'warning',
  approved: 'violet',
  posting: 'azure',
  completed: 'success',
  rejected: 'danger',
  cancelled: 'neutral',
}

export const CashTransferEventLabels = {
  create: 'طلب التحويل',
  approve: 'اعتماد',
  receive: 'تأكيد الاستلام والترحيل',
  reject: 'رفض',
  cancel: 'إلغاء',
  reconcile: 'تسوية آلية',
}

export const DistributionStatusLabels: Record<DistributionSession['status'], string> = {
  draft: 'مسودة',
  ready: 'جاهزة للتنفيذ',
  executing: 'قيد التنفيذ',
  completed: 'مكتملة',
  failed: 'فشل — يمكن الاستئناف',
  cancelled: 'ملغاة',
}

export const ExpenseScopeLabels = { branch: 'خاص بفرع', central: 'إدارة رئيسية', shared: 'مشترك' }
export type ExpenseScope = keyof typeof ExpenseScopeLabels

export const AllocationMethodLabels: Record<ExpenseSplitRule, string> = {
  fixed: 'نسبة ثابتة',
  sales: 'نسبة المبيعات',
  employees: 'عدد الموظفين',
  area: 'المساحة (أوزان)',
  manual: 'يدوي (مبالغ)',
}

/** The words of a table as the options of a choice, in its order. */
export const choicesOf = <Word extends string>(labels: Record<Word, string>) =>
  (Object.keys(labels) as Word[]).map((value) => ({ value, label: labels[value] }))

/** Stands where the server keeps a figure from the user. */
export const NOT_AVAILABLE = 'غير متاح'
