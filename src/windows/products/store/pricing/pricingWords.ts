import type { PriceBatchRow, PricingRule, Promotion } from '../../../../api/kestav/pricing'

export const PricingScopeLabels: Record<PricingRule['scope'], string> = {
  default: 'كل المنتجات',
  category: 'قسم',
  brand: 'علامة',
  product: 'منتج',
}

export const PriceVerdictLabels: Record<PriceBatchRow['verdict'], string> = {
  up: 'ارتفاع',
  down: 'انخفاض',
  same: 'بلا تغيير',
  below_minimum: 'أقل من الحد الآمن — لن يُطبَّق',
  unmatched: 'غير مطابق',
  invalid: 'قيمة غير صحيحة',
}

export const PromotionStatusLabels: Record<Promotion['status'], string> = {
  scheduled: 'مجدول',
  running: 'جارٍ',
  ended: 'انتهى',
  cancelled: 'أُلغي',
  conflict: 'تعارض: تغيّر السعر يدوياً أثناء العرض',
}

export const PriceChangeSourceLabels = {
  batch: 'دفعة معتمدة',
  auto_rule: 'قاعدة تلقائية',
  promotion_start: 'بداية عرض',
  promotion_end: 'نهاية عرض',
  manual: 'يدوي',
}
