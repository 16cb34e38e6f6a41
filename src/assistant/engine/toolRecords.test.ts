import { beforeEach, expect, test } from 'vitest'
import type { Permission, Session } from '../../../shared/session'
import { SessionStore } from '../../state/session'
import { extractKpis, isMoneyKey, kpiLabel } from './resultMeasures'
import { extractRecords, recordTarget } from './toolRecords'

const signIn = (...permissions: Permission[]) =>
  SessionStore.setState({ session: { permissions } as Partial<Session> as Session })
beforeEach(() => signIn('can_see_orders', 'manage_customers', 'view_reports', 'can_manage_inventory'))

test.each([
  [{ rows: [{ id: 1 }, 5, null, { id: 2 }] }, [{ id: 1 }, { id: 2 }]],
  [{ total: 3, customer_id: 7 }, [{ total: 3, customer_id: 7 }]],
  [{ total: 3 }, []],
  [{ items: [], rows: [{ id: 1 }] }, []],
  ['text', []],
])('the records of %j', (result, records) => expect(extractRecords(result)).toEqual(records))

test.each([
  ['search_orders', { id: 9, order_id: '12' }, { window: 'orders', entityId: 12 }],
  ['search_orders', { order_id: 0, id: 9 }, undefined],
  ['get_overdue_installments', { customer_id: 4 }, { window: 'customers', entityId: 4 }],
  ['get_top_products', { product_id: 2 ** 53 }, undefined],
  ['get_sales_summary', { id: 1 }, { window: 'reports' }],
  ['get_cash_balance', { id: 1 }, undefined],
  ['search_supplier', { id: 1 }, undefined],
])('%s: %j is at home in %j', (name, record, target) => expect(recordTarget({ name }, record)).toEqual(target))

test('the headline figures of a result, money apart from counts', () => {
  const result = { net_sales: 1000, invoices: 5, branch_id: 3, totals: { paid: 500 }, rows: [{ amount: 1 }], from: 2 }
  expect(extractKpis(result)).toEqual([
    { key: 'net_sales', label: 'صافي المبيعات', value: 1000, money: true },
    { key: 'invoices', label: 'عدد الفواتير', value: 5, money: false },
    { key: 'paid', label: 'المدفوع', value: 500, money: true },
  ])
  const counts = ['returns_count', 'customers_with_debt', 'current_stock', 'return_rate_percent']
  expect(counts.filter(isMoneyKey)).toEqual([])
  expect(['stock_value', 'total_receivables'].every(isMoneyKey)).toBe(true)
  expect([kpiLabel('avg_ticket_size'), kpiLabel('constructor')]).toEqual(['avg ticket size', 'constructor'])
})
