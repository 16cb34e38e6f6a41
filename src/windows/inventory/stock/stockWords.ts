import type { StockLedger, StockTransfer, StockWriteoff, TransferPhase } from '../../../api/kestav/stockOperations'
import type { Tone } from '../../../ui/tones'

export const STOCK_SECTION_LABELS = {
  stocks: 'أرصدة المواقع',
  transfers: 'التحويلات',
  writeoffs: 'التلفيات',
  reorder: 'إعادة الطلب',
  locations: 'المواقع والمخازن',
  movements: 'حركة المخزن',
}
export type StockSection = keyof typeof STOCK_SECTION_LABELS

export const LEDGER_LABELS: Record<StockLedger, string> = { branch: 'مخزون الفروع', warehouse: 'مخازن الجملة' }

export const STOCK_DOCUMENT_STATES: Record<
  StockTransfer['status'] | StockWriteoff['status'],
  { label: string; tone: Tone }
> = {
  draft: { label: 'مسودة', tone: 'azure' },
  approved: { label: 'معتمد', tone: 'violet' },
  sent: { label: 'قيد النقل', tone: 'warning' },
  partially_received: { label: 'مستلم جزئياً', tone: 'warning' },
  received: { label: 'مستلم', tone: 'success' },
  rejected: { label: 'مرفوض', tone: 'danger' },
  cancelled: { label: 'ملغى', tone: 'danger' },
  posted: { label: 'مرحل', tone: 'success' },
  reversed: { label: 'تم عكسه', tone: 'neutral' },
  reversal: { label: 'سند عكس', tone: 'azure' },
}

/** The steps of a transfer: their buttons, and the form that each of them opens. */
export const TRANSFER_PHASE_TEXTS: Record<TransferPhase, { button: string; title: string; explanation: string }> = {
  approve: {
    button: 'اعتماد التحويل',
    title: 'اعتماد التحويل',
    explanation: 'يُعتمد التحويل ليصبح قابلاً للإرسال. لا يتغير أي رصيد.',
  },
  send: {
    button: 'إرسال التحويل',
    title: 'إرسال التحويل',
    explanation: 'ينقص رصيد المصدر وتبقى الكمية قيد النقل إلى الاستلام.',
  },
  receive: {
    button: 'استلام كامل',
    title: 'استلام التحويل',
    explanation: 'يضاف الرصيد إلى الوجهة مرة واحدة بنفس كلفة القطع المرسلة.',
  },
  receive_partial: {
    button: 'استلام جزئي',
    title: 'استلام جزئي للتحويل',
    explanation:
      'تُضاف إلى الوجهة الكميات التي وصلت فعلاً بكلفتها الأصلية. الباقي يبقى بالطريق ملكاً للمرسل حتى تحدّد مصيره.',
  },
  resolve: {
    button: 'معالجة المتبقي',
    title: 'معالجة الكمية المتبقية',
    explanation:
      'لكل كمية متبقية: وصلت متأخرة (تُضاف للوجهة) · تُعاد للمصدر · فاقد/تالف (يُسجَّل بسند تلف وقيد خسارة مخزون).',
  },
  reject: {
    button: 'رفض الاستلام',
    title: 'رفض الاستلام وإعادة البضاعة',
    explanation: 'ترجع كل الكمية المرسلة إلى المصدر بنفس دفعاتها وكلفتها، ويُغلق التحويل كمرفوض.',
  },
  cancel: {
    button: 'إلغاء التحويل',
    title: 'إلغاء التحويل',
    explanation: 'المسودة تُلغى دون تغيير الرصيد. إذا أُرسلت، ترجع القطع والكلفة إلى المصدر.',
  },
}

/** An option, or what stands for it where a product has none. */
export const optionText = (name: string): string => name || 'بدون خيار'
