import { expect, test } from 'vitest'
import { canReturnOrder, orderStatusDisplay } from './orderStatus'

test.each([
  [' مشحونة ', 'جاري شحن', 'warning'],
  ['معباة', 'معبأة', 'violet'],
  ['', '—', 'neutral'],
  ['قيد المراجعة', 'قيد المراجعة', 'neutral'],
  ['constructor', 'constructor', 'neutral'],
])('the status "%s" reads "%s"', (word, label, tone) => {
  expect(orderStatusDisplay(word)).toEqual({ label, tone })
})

test.each([
  {
    name: 'locked, whatever the server says',
    is_stock_locked: true,
    can_return: true,
    status: 'تم التوصيل',
    may: false,
  },
  { name: 'allowed by the server', can_return: true, status: 'تم الطلب', may: true },
  { name: 'delivered and paid', status: 'تم التوصيل', payment: 'مسدد', may: true },
  { name: 'not yet packed', status: 'تم الطلب', payment: 'غير مسدد', may: false },
  { name: 'returned already by its payment word', status: 'تم التوصيل', payment_status: ' مرتجع', may: false },
  { name: 'without a status', status: '', may: false },
])('an order $name may be returned: $may', ({ may, ...order }) => expect(canReturnOrder(order)).toBe(may))
