import type { PageDetails } from '../../navigation/pageDetails'
import { canOpenWindow } from '../../navigation/windowAccess'
import { SessionStore } from '../../state/session'
import type { WindowId } from '../../state/windows'

/** A learn suggestion leads to the guides. */
type Suggestion = { text: string; learn?: true }

const ask = (...texts: string[]): Suggestion[] => texts.map((text) => ({ text }))
const learn = (text: string): Suggestion => ({ text, learn: true })

const GENERAL = [
  ...ask('اعرض ملخص بداية الدوام', 'قارن مبيعات هذا الشهر بالشهر الماضي', 'شنو الأقساط المتأخرة؟'),
  learn('علّمني أضيف منتج'),
]
const OF_WINDOW: Partial<Record<WindowId, Suggestion[]>> = {
  suppliers: [
    ...ask('منو أكثر مورد إلنا مستحقات عنده؟', 'ملخص مشتريات هذا الشهر حسب المورد', 'شنو فواتير الشراء غير المسددة؟'),
    learn('علّمني أسجل دفعة لمورد'),
  ],
  customers: [
    ...ask('اعرض أعمار ديون العملاء', 'شنو الأقساط المتأخرة؟', 'منو أكثر العملاء ديناً؟'),
    learn('علّمني أضيف عميل'),
  ],
  products: [
    ...ask('شنو المنتجات اللي قربت تخلص؟', 'شنو المنتجات الراكدة من 60 يوم؟', 'ليش المنتج ما ظاهر بالمتجر؟'),
    learn('علّمني أضيف منتج'),
  ],
  orders: ask('شكد مبيعات اليوم؟', 'اعرض آخر طلب', 'شكد نسبة المرتجعات هذا الشهر؟'),
  purchases: [...ask('ملخص مشتريات هذا الشهر', 'شنو فواتير الشراء غير المسددة؟'), learn('علّمني أسجل شراء')],
  expenses: [
    ...ask('شكد مصاريف هذا الشهر حسب الفئة؟', 'قارن مصاريف هذا الشهر بالشهر الماضي'),
    learn('علّمني أسجل مصروف'),
  ],
  reports: ask(
    'قارن مبيعات هذا الشهر بالشهر الماضي',
    'قارن مبيعات الفروع هذا الشهر',
    'شنو المنتجات الأكثر مبيعاً هذا الشهر؟',
  ),
  pos: [...ask('شكد مبيعات اليوم؟', 'شنو المنتجات اللي قربت تخلص؟'), learn('علّمني أبيع')],
  shipping: ask('شنو كشوف المندوبين المعلقة؟', 'شكد ذمم شركات النقل؟'),
  finance: ask('شكد رصيد الصندوق؟', 'اعرض أعمار ديون العملاء'),
}
const OF_RECORD: Partial<Record<WindowId, (name: string) => Suggestion[]>> = {
  suppliers: (name) => ask(`شنو وضع المورد ${name}؟`, `اعرض كشف المورد ${name}`),
  customers: (name) => ask(`شكد رصيد العميل ${name}؟`, `اعرض كشف العميل ${name}`),
  products: (name) => ask(`شكد رصيد ${name} بالمخزون؟`, `اعرض حركة المنتج ${name}`),
  orders: (name) => ask(`اعرض تفاصيل الطلب ${name}`),
}

/** Without the guide for products to who can't open them. */
const general = () =>
  canOpenWindow('products', SessionStore.getState().session) ? GENERAL : GENERAL.filter(({ learn }) => !learn)

/** Four questions that fit what is on screen. */
export function pickSuggestions(window: WindowId | null, details: PageDetails | undefined): Suggestion[] {
  if (!window) return general()
  const ofRecord = details?.record ? (OF_RECORD[window]?.(details.record.name) ?? []) : []
  return [...ofRecord, ...(OF_WINDOW[window] ?? general())].slice(0, 4)
}
