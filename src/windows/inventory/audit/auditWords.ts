import type { AuditLineStatus, AuditLocalStatus, AuditStatus } from '../../../../shared/inventoryAudit'
import { formatNumber } from '../../../format'
import type { Tone } from '../../../ui/tones'

/** The states of sessions and of their lines. */
export const AUDIT_STATUS_LABELS: Record<AuditStatus | AuditLineStatus, string> = {
  counting: 'قيد الجرد',
  paused: 'متوقف مؤقتاً',
  pending_review: 'بانتظار المراجعة',
  approved: 'معتمد',
  posted: 'مرحّل',
  matched: 'مطابق',
  shortage: 'نقص',
  surplus: 'زيادة',
  uncounted: 'غير مجرود',
  counted: 'تم العد',
  conflict: 'أعد العد',
  excluded: 'مستبعد',
}

export function auditStatusTone(status: AuditStatus | AuditLineStatus): Tone {
  switch (status) {
    case 'shortage':
    case 'conflict':
      return 'danger'
    case 'matched':
    case 'posted':
      return 'success'
    case 'surplus':
      return 'azure'
    default:
      return 'violet'
  }
}

export const formatAuditNumber = (value: number | null | undefined): string =>
  value === null || value === undefined ? '—' : formatNumber(value)

/** With its sign, also when there is more than nothing. */
export const formatChange = (value: number): string => `${value > 0 ? '+' : ''}${formatNumber(value)}`

export const AUDIT_ACTION_LABELS: Record<string, string> = {
  create: 'إنشاء الجلسة',
  begin_count: 'بدء العد',
  save_count: 'تثبيت العدد',
  cancel_count: 'إلغاء إدخال غير مثبت',
  save_offline_count: 'تثبيت عد محلي مؤرخ',
  prepare_offline: 'تنزيل لقطة للعد',
  discard_offline_count: 'إسقاط عد محلي بسبب موثق',
  investigate: 'فحص الأدلة',
  review_line: 'مراجعة الفرق',
  exclude: 'استبعاد / إعادة صنف',
  submit: 'إرسال للمراجعة',
  reopen: 'إعادة فتح العد',
  approve: 'اعتماد الجرد',
  post: 'ترحيل تسويات الجرد',
  transfer_draft: 'إنشاء مسودة تحويل للمراجعة',
  release_ticket: 'إغلاق إدخال مفتوح بمراجعة المسؤول',
}

/** What moved the stock. */
export const AUDIT_MOVEMENT_LABELS: Record<string, string> = {
  inventory_count_adjustment: 'تسوية جرد معتمدة',
  count: 'تسوية جرد',
  purchase: 'استلام شراء',
  sale: 'بيع',
  order_sale: 'بيع',
  invoice: 'حركة فاتورة',
  return: 'مرتجع',
  order_return: 'مرتجع',
  stock_transfer: 'تحويل مخزون',
  transfer_send: 'إرسال تحويل',
  transfer_receive: 'استلام تحويل',
  adjust: 'تعديل مخزون',
  manual_adjustment: 'تعديل يدوي',
  unclassified_adjustment: 'تعديل يحتاج مراجعة مصدره',
  opening: 'رصيد افتتاحي',
}

/** What an investigation has looked through. */
export const EVIDENCE_SOURCE_LABELS: Record<string, string> = {
  locations: 'المواقع',
  transfers: 'التحويلات',
  orders: 'الطلبات والفواتير',
  purchases: 'المشتريات',
  courier_custody: 'عهد المندوبين',
  serials: 'الأرقام التسلسلية',
}

/** How far it could. */
export const EVIDENCE_CHECK_LABELS: Record<string, string> = {
  checked: 'تم الفحص',
  incomplete: 'العد غير مكتمل',
  limited: 'نتائج جزئية؛ راجع باقي السجل',
  restricted: 'يحتاج صلاحية عرض المستندات',
  checked_recent: 'فحص أحدث المستندات؛ لا يثبت التسليم الفعلي',
  no_signed_custody_registry: 'المصدر يربط الطلب بالمندوب؛ لا يوفر إثبات عهدة مستقل',
  not_available: 'غير مسجل في مصدر المخزون الحالي',
}

/** The label of a word that the table may not know. */
export const labelOr = (labels: Readonly<Record<string, string>>, word: string, other: string): string =>
  (Object.hasOwn(labels, word) && labels[word]) || other

type JournalItem = AuditLocalStatus['items'][number]
export const JOURNAL_STATE_LABELS: Record<JournalItem['state'], string> = {
  pending: 'بانتظار المزامنة',
  uncertain: 'نتيجة غير مؤكدة',
  confirmed: 'مؤكد؛ يحتاج إغلاقاً محلياً',
  conflict: 'تعارض؛ أعد العد',
}
export const JOURNAL_KIND_LABELS: Record<string, string> = {
  save_offline_count: 'عد محلي',
  create: 'إنشاء جلسة',
  prepare_offline: 'تنزيل لقطة',
}
