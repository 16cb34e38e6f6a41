import { expect, test } from 'vitest'
import { companyFigures } from './companyFigures'

const branch = (sales_total: number, cash: number | null, is_active = true) => ({
  is_active,
  stats: { sales_total, cash, stock_value: 10, open_orders: 2, orders: 5, in_transit_value: 0, last_activity: '' },
})
const withoutFigures = { is_active: true, stats: null }

test.each([
  { name: 'no branch', branches: [], figures: { active: 0, sales: 0, stock: 0, cash: 0, openOrders: 0 } },
  {
    name: 'an archived branch doesn’t count',
    branches: [branch(100, 5), branch(50, -2), branch(900, null, false)],
    figures: { active: 2, sales: 150, stock: 20, cash: 3, openOrders: 4 },
  },
  {
    name: 'one unknown cash box makes the company’s cash unknown',
    branches: [branch(100, 5), branch(50, null)],
    figures: { active: 2, sales: 150, stock: 20, cash: null, openOrders: 4 },
  },
  {
    name: 'a branch without figures makes every sum unknown',
    branches: [withoutFigures, branch(50, 0)],
    figures: { active: 2, sales: null, stock: null, cash: null, openOrders: 2 },
  },
])('the company’s figures: $name', ({ branches, figures }) => expect(companyFigures(branches)).toEqual(figures))
