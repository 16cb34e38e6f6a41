import type { OfflineStatus } from '../../../shared/offline'
import type { HrNotification } from '../../api/kestav/hr'
import type { OrderCounts } from '../../api/kestav/orders'

/** A source that the user's rights leave out, or that can't be asked now, is missing: it neither counts nor is waited for. */
export type AttentionSources = {
  syncIssues: number
  orders?: { data?: OrderCounts }
  stock?: { data?: { low: number; out: number } }
  shipping?: { data?: { open_manifests: number } }
  hr?: { data?: readonly HrNotification[] }
}

export type AttentionItem = {
  id: string
  title: string
  hint: string
  count: number
  tone: 'danger' | 'warning' | 'violet'
  notification?: HrNotification
}

export const syncIssuesOf = ({ conflicts, error }: Pick<OfflineStatus, 'conflicts' | 'error'>): number =>
  conflicts > 0 ? conflicts : Number(Boolean(error))

/** Orders that still have a way to go; all that the user sees where the server doesn't tell them apart. */
export function activeOrders(counts: OrderCounts | undefined): number | undefined {
  if (!counts) return undefined
  const open = [counts.ordered, counts.packed, counts.shipping].filter((count) => count !== undefined)
  return open.length > 0 ? open.reduce((sum, count) => sum + count) : counts.all
}

/** What needs the user, the most urgent first. */
export function attentionItems({ syncIssues, orders, stock, shipping, hr }: AttentionSources): AttentionItem[] {
  const notifications = new Map<string, HrNotification>()
  for (const item of hr?.data ?? []) if (!notifications.has(item.key)) notifications.set(item.key, item)
  const items: AttentionItem[] = [
    {
      id: 'sync',
      title: 'المزامنة تحتاج مراجعة',
      hint: 'راجع العمليات المحفوظة قبل إعادة المحاولة',
      count: syncIssues,
      tone: 'danger',
    },
    {
      id: 'ordered',
      title: 'طلبات بانتظار التجهيز',
      hint: 'افتح الطلبات الجديدة لمتابعتها',
      count: orders?.data?.ordered ?? 0,
      tone: 'danger',
    },
    ...[...notifications.values()].map(
      (notification): AttentionItem => ({
        id: `hr:${notification.key}`,
        title: notification.title,
        hint: notification.body,
        count: 1,
        tone: notification.tone === 'warning' ? 'warning' : 'violet',
        notification,
      }),
    ),
    {
      id: 'shipping',
      title: 'كشوف شحن غير معتمدة',
      hint: 'راجع مسودات الكشوف قبل الاعتماد',
      count: shipping?.data?.open_manifests ?? 0,
      tone: 'warning',
    },
    {
      id: 'out',
      title: 'منتجات نفد مخزونها',
      hint: 'ضمن نطاق الفرع والصلاحيات الحالية',
      count: stock?.data?.out ?? 0,
      tone: 'warning',
    },
    {
      id: 'low',
      title: 'منتجات وصلت للحد الأدنى',
      hint: 'راجع الكميات وحدود التنبيه',
      count: stock?.data?.low ?? 0,
      tone: 'violet',
    },
  ]
  return items.filter(({ count }) => count > 0)
}

/** How much needs the user in all; unknown until every source has answered. */
export function attentionSum(sources: AttentionSources): number | undefined {
  const { orders, stock, shipping, hr } = sources
  if ([orders, stock, shipping, hr].some((source) => source && source.data === undefined)) return undefined
  return attentionItems(sources).reduce((sum, { count }) => sum + count, 0)
}
