import type { PurchaseRow, PurchaseTab } from '../../api/kestav/purchases'
import type { Tone } from '../../ui/tones'

export const PurchaseTabLabels: Record<PurchaseTab, string> = {
  all: 'الكل',
  draft: 'مسودات',
  confirmed: 'مستلمة ومسددة',
  unpaid: 'بانتظار الدفع',
  cancelled: 'ملغية',
}

export const PurchaseStatusChips: Record<PurchaseRow['tab'], { label: string; tone: Tone }> = {
  draft: { label: 'مسودة', tone: 'azure' },
  confirmed: { label: 'مستلم', tone: 'success' },
  unpaid: { label: 'بانتظار الدفع', tone: 'violet' },
  cancelled: { label: 'ملغي', tone: 'danger' },
}

/** As the server stores them; any other word is shown as it comes. */
export const PurchaseModeLabels = { cash: 'نقدي', credit: 'آجل', bank: 'بنك', mixed: 'مختلط' }

export const PaymentModeHints = {
  cash: 'يُسجَّل الدفع كاملاً من صندوق الفرع',
  credit: 'يبقى المبلغ ديناً للمورد (يمكن تسجيل دفعة مقدمة)',
  bank: 'يُسجَّل الدفع كاملاً من الحساب البنكي',
}
