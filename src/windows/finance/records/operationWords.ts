import type { LoanOperation, VoucherOperation } from '../financeRecords'

type OperationWords = {
  label: string
  /** Offered without a connection too: its dialog says that it needs one. */
  offline?: boolean
  look?: string
}

export const FINANCE_OPERATIONS: Record<VoucherOperation | LoanOperation, OperationWords> = {
  'voucher.submit': { label: 'طلب اعتماد', offline: true },
  'voucher.approve': { label: 'اعتماد وترحيل', look: 'primary' },
  'voucher.reverse': { label: 'عكس السند', look: 'danger-quiet' },
  'voucher.reject': { label: 'رفض', offline: true, look: 'danger-quiet' },
  'voucher.cancel': { label: 'إلغاء', offline: true, look: 'danger-quiet' },
  'loan.fund': { label: 'تمويل العقد', look: 'primary' },
  'loan.pay': { label: 'تسجيل قسط', look: 'primary' },
  'loan.accrue': { label: 'استحقاق فائدة' },
  'loan.reschedule': { label: 'إعادة الجدولة', offline: true },
}
