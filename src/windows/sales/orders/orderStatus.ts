import type { Permission } from '../../../../shared/session'
import type { OrderTab } from '../../../api/kestav/orders'
import type { Tone } from '../../../ui/tones'

type StatusDisplay = { label: string; tone: Tone }

const RETURNED_WORDS = ['راجع', 'راجعة', 'مرتجع']

/** The server's words for a status. Some differ from what is shown by a letter. */
const ORDER_STATUS_LABELS: Readonly<Record<string, StatusDisplay>> = {
  'تم الطلب': { label: 'تم الطلب', tone: 'azure' },
  معباة: { label: 'معبأة', tone: 'violet' },
  'جاري الشحن': { label: 'جاري شحن', tone: 'warning' },
  مشحون: { label: 'جاري شحن', tone: 'warning' },
  مشحونة: { label: 'جاري شحن', tone: 'warning' },
  'تم التوصيل': { label: 'تم التوصيل', tone: 'success' },
  واصل: { label: 'تم التوصيل', tone: 'success' },
  واصلة: { label: 'تم التوصيل', tone: 'success' },
  راجع: { label: 'راجع', tone: 'danger' },
  راجعة: { label: 'راجع', tone: 'danger' },
  مرتجع: { label: 'راجع', tone: 'danger' },
  ملغي: { label: 'ملغي', tone: 'danger' },
}

export const ORDER_TAB_LABELS: Record<OrderTab, string> = {
  all: 'الكل',
  ordered: 'تم الطلب',
  packed: 'معبأة',
  shipping: 'جاري شحن',
  delivered: 'تم التوصيل',
  returned: 'راجع',
}

export const ORDER_TAB_PERMISSIONS: Partial<Record<OrderTab, Permission>> = {
  ordered: 'can_see_orders_placed',
  packed: 'can_see_orders_packed',
  shipping: 'can_see_orders_shipped',
  delivered: 'can_see_orders_delivered',
  returned: 'can_see_orders_returned',
}

/** The statuses that a user may set, by the word that is sent. */
export const ORDER_STATUS_CHOICES = [
  { value: 'تم الطلب', label: 'تم الطلب' },
  { value: 'معباة', label: 'معبأة' },
  { value: 'جاري الشحن', label: 'جاري شحن' },
  { value: 'تم التوصيل', label: 'تم التوصيل' },
]
/** Starts the return flow; never sent as a status. */
export const RETURN_CHOICE = { value: '__return__', label: 'راجع (إرجاع المخزون)' }

/** A word that the table lacks is shown as it came. */
export function orderStatusDisplay(word: string | null | undefined): StatusDisplay {
  const status = word?.trim() ?? ''
  const known = Object.hasOwn(ORDER_STATUS_LABELS, status) ? ORDER_STATUS_LABELS[status] : undefined
  return known ?? { label: status || '—', tone: 'neutral' }
}

type ReturnableOrder = {
  is_stock_locked?: boolean | null
  can_return?: boolean
  status: string | null
  payment_status?: string
  payment?: string | null
}

export const isReturnedWord = (word: string | null | undefined) => RETURNED_WORDS.includes(word?.trim() ?? '')

/** Whether the whole order may go back into stock; the server's word decides where it gave one. */
export function canReturnOrder(order: ReturnableOrder): boolean {
  if (order.is_stock_locked) return false
  if (order.can_return !== undefined) return order.can_return
  const status = order.status?.trim() ?? ''
  if (['', 'تم الطلب', 'ملغي'].includes(status) || isReturnedWord(status)) return false
  return !isReturnedWord(order.payment_status ?? order.payment)
}
