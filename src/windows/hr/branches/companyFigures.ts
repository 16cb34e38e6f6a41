import type { BranchRecord, BranchStats } from '../../../api/kestav/branches'

type Figures = Pick<BranchRecord, 'is_active' | 'stats'>

/** What the active branches come to together. A sum is null as soon as one of them lacks the figure. */
export function companyFigures(branches: readonly Figures[]) {
  const active = branches.filter(({ is_active }) => is_active)
  const total = (figure: (stats: BranchStats) => number | null) =>
    active.reduce<number | null>((sum, { stats }) => {
      const value = stats && figure(stats)
      return sum === null || value === null ? null : sum + value
    }, 0)
  return {
    active: active.length,
    sales: total((stats) => stats.sales_total),
    stock: total((stats) => stats.stock_value),
    cash: total((stats) => stats.cash),
    openOrders: active.reduce((sum, { stats }) => sum + (stats?.open_orders ?? 0), 0),
  }
}
