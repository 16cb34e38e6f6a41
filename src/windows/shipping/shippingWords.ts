import type { Tone } from '../../ui/tones'

export const SHIPPING_TABS = [
  { id: 'overview', label: 'نظرة عامة' },
  { id: 'carriers', label: 'شركات النقل' },
  { id: 'agents', label: 'المندوبون' },
  { id: 'manifests', label: 'الكشوف' },
  { id: 'settlements', label: 'التسويات المالية' },
  { id: 'returns', label: 'المرتجعات' },
] as const
export type ShippingTab = (typeof SHIPPING_TABS)[number]['id']

export const MANIFEST_FILTER_TABS = [
  { id: 'all', label: 'الكل' },
  { id: 'unclassified', label: 'غير مصنف' },
  { id: 'واصل', label: 'واصل' },
  { id: 'راجع', label: 'راجع' },
  { id: 'مؤجل', label: 'مؤجل' },
  { id: 'مشكلة', label: 'مشكلة' },
] as const

export const MANIFEST_KIND_LABELS = { settlement: 'تسوية', handover: 'تسليم', agent: 'مندوب' }

export const MANIFEST_STATE_TABS = [
  { id: 'all', label: 'الكل' },
  { id: 'open', label: 'مسودة' },
  { id: 'executed', label: 'معتمد' },
] as const

export const RETURN_STATE_LABELS = { awaiting: 'بانتظار الاستلام', received: 'مستلم — بانتظار الفحص', closed: 'مغلق' }
export const RETURN_STATE_TONES: Record<keyof typeof RETURN_STATE_LABELS, Tone> = {
  awaiting: 'warning',
  received: 'violet',
  closed: 'success',
}

/** The lists of a carrier's or agent's orders; the id also names the figure shown beside the label. */
export const PARTY_ORDER_BUCKETS = [
  { id: 'all', label: 'الكل', statistic: 'total' },
  { id: 'transit', label: 'قيد التوصيل', statistic: 'transit' },
  { id: 'delivered_unsettled', label: 'واصل غير مسدد', statistic: 'delivered_unsettled' },
  { id: 'due', label: 'مستحق', statistic: 'due' },
  { id: 'returned', label: 'راجع', statistic: 'returned' },
] as const

export const OVERDUE_DAY_CHOICES = [3, 7, 14, 30]

export const HANDOVER_MODES = [
  {
    id: 'agent_report',
    label: 'كشف مندوب',
    hint: 'تُربط الطلبات بالمندوب وتُشحن، وتظهر في بوابته ككشف واحد يبلّغ عنه واصل / راجع / مؤجل.',
  },
  {
    id: 'assign',
    label: 'إسناد لمندوب',
    hint: 'يُربط كل طلب بالمندوب فقط ويظهر في بوابته كطلب منفرد، دون كشف ودون تغيير حالة الطلب.',
  },
  {
    id: 'handover',
    label: 'تسليم لشركة نقل',
    hint: 'كشف تسليم للشركة: تُسند الطلبات إليها وتُشحن. لا تتحرك أي أموال قبل كشف التسوية.',
  },
] as const
export type HandoverMode = (typeof HANDOVER_MODES)[number]['id']
