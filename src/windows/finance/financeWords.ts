/** States of vouchers, contracts, instalments and bank statements. */
export const FinanceStatusLabels: Readonly<Record<string, string>> = {
  draft: 'مسودة',
  pending: 'بانتظار الاعتماد',
  posted: 'مرحّل',
  reversed: 'معكوس',
  rejected: 'مرفوض',
  cancelled: 'ملغى',
  active: 'فعال',
  closed: 'مسدد',
  paid: 'مسدد',
  partial: 'جزئي',
  overdue: 'متأخر',
  matched: 'مطابق',
}

/** Documents that a voucher is linked to. */
export const FinanceSourceLabels: Readonly<Record<string, string>> = {
  credit_plan_payment: 'دفعة قسط',
  credit_plan_reversal: 'عكس دفعة قسط',
  customer_debt: 'دين مستقل',
  invoice: 'فاتورة بيع',
  purchase: 'فاتورة مشتريات',
  expense: 'مصروف',
  supplier_payment: 'دفعة مورد',
  receipt: 'سند قبض',
  credit: 'رصيد مقدم',
  loan: 'عقد قرض',
  hr_advance: 'سلفة موظف',
}

/** What a record's history tells. */
export const FinanceActionLabels: Readonly<Record<string, string>> = {
  create: 'إنشاء مسودة',
  edit: 'تعديل مسودة',
  post: 'اعتماد وترحيل',
  submit: 'طلب اعتماد',
  reverse: 'عكس العملية',
  reject: 'رفض الطلب',
  cancel: 'إلغاء المسودة',
  apply_credit: 'تطبيق رصيد مقدم',
  'source.post': 'ترحيل المستند الأصلي',
  'attachment.add': 'إضافة إثبات',
  'contract.create': 'إنشاء عقد',
  fund: 'تمويل العقد',
  payment: 'تسجيل قسط',
  reschedule: 'إعادة الجدولة',
  close: 'إغلاق العقد',
}

export const VoucherKindLabels: Readonly<Record<string, string>> = {
  receipt: 'قبض',
  payment: 'صرف',
  transfer: 'تحويل',
  settlement: 'تسوية',
}

export const AccountTypeLabels: Readonly<Record<string, string>> = { cash: 'صندوق', bank: 'مصرف', wallet: 'محفظة' }
