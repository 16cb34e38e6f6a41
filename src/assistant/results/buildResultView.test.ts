import { expect, test } from 'vitest'
import { buildResultView, resultCsv } from './buildResultView'

test('a comparison shows each figure beside the period before', () => {
  const view = buildResultView({
    current: { net_sales: 100, invoices: 4, returns: 2, branch_id: 3 },
    previous: { net_sales: 80, returns: 0 },
    change_percent: { net_sales: 25 },
  })
  expect(view.kpis).toMatchObject([
    { label: 'صافي المبيعات', value: 100, money: true, previous: 80, change: 25 },
    { label: 'عدد الفواتير', value: 4, money: false },
    { label: 'المرتجعات', previous: 0, change: null },
  ])
  expect(view.kpis[1]).not.toHaveProperty('previous')
  expect(resultCsv('مقارنة', view)).toContain('"عدد الفواتير","4","",""\r\n"المرتجعات","2","0",""')
})

test('a chart of expenses is not called sales', () => {
  const data = { rows: [{ label: 'وقود', amount: 5 }] }
  expect(['المصاريف', 'تقسيم المبيعات'].map((title) => buildResultView(data, title).bars[0]?.title)).toEqual([
    'المصاريف',
    'المبيعات',
  ])
})

test.each([
  ['amounts by label', { rows: [{ label: 'نقدي', amount: 5 }] }, ['المبيعات'], ['label', 'amount']],
  [
    'records, which are opened and not drawn',
    { rows: [{ name: 'أحمد', amount: 5, customer_id: 1 }] },
    [],
    ['name', 'amount'],
  ],
  ['groups beside other lists', { by: [{ name: 'أ', total: 1 }], more: [{ sku: 'x' }] }, ['by'], ['sku']],
  ['one record', { id: 4, name: 'أحمد', notes: { a: 1 } }, [], ['name']],
  ['a plain list', [{ id: 4, name: 'أحمد' }], [], ['name']],
  ['nothing', { count: 0, rows: [] }, [], undefined],
])('%s', (_, data, bars, columns) => {
  const view = buildResultView(data)
  expect(view.bars.map(({ title }) => title)).toEqual(bars)
  expect(view.table?.columns.map(({ key }) => key)).toEqual(columns)
})
