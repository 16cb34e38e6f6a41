/*
 * Exercises the client's `reports` API against the sample company, with one entry for each API
 * method. An entry calls the real client, then checks its replies against each other or against
 * sales made directly on `world.company`. Signing in as another user changes who the later calls
 * act for, so the entries do their restricted checks last. Most figures are compared over a wide
 * custom period, while the sale and its return are followed through today's report.
 */
import { expect } from 'vitest'
import { endOrder, sell } from '../../dev/server/company/sales'
import { businessDate } from '../../dev/server/company/time'
import { addDays } from '../../shared/baghdadTime'
import { REPORT_SECTIONS } from '../../shared/reports'
import { type ReportFilter, reports } from '../../src/api/kestav/reports'
import type { Contract, World } from './world'

/** Everything that the sample company has lived through. */
const always = ({ company }: World): ReportFilter => {
  // This local date hides the module's `today` filter inside the function. The range ends on the
  // company's business date, not the machine's, and reaches back 400 days.
  const today = businessDate(company.now())
  return { period: 'custom', dateFrom: addDays(today, -400), dateTo: today }
}
/**
 * A named period needs no dates, so both stay empty.
 */
const today: ReportFilter = { period: 'today', dateFrom: '', dateTo: '' }
const dinars = (lines: { amount: number }[]) => lines.reduce((sum, line) => sum + line.amount, 0)

export const reportsContract: Contract<typeof reports> = {
  async meta({ signIn }) {
    const { sections, can_pick_branch } = await reports.meta()
    expect(Object.keys(sections).sort()).toEqual([...REPORT_SECTIONS].sort())
    // The user signed in at the start sees equity but may not pick a branch. Next, one user loses
    // profit only as a flag, while the other is refused the whole call.
    expect([sections.equity, can_pick_branch]).toEqual([true, false])
    await signIn('rusul.m')
    expect((await reports.meta()).sections).toMatchObject({ sales: true, profit: false })
    await signIn('ali.h')
    await expect(reports.meta()).rejects.toMatchObject({ kind: 'forbidden' })
  },

  async dashboard(world) {
    const filter = always(world)
    const { kpis, sections, sales_series, employee_scoped } = await reports.dashboard(filter, 'month')
    expect(kpis).toHaveLength(6)
    expect(employee_scoped).toBe(false)
    expect(dinars(sales_series)).toBe(sections.sales?.net)
    await world.signIn('rusul.m')
    const narrow = await reports.dashboard(filter, 'day')
    expect(narrow.allowed.profit).toBe(false)
    // A section that the user may not see is left out of the reply, not sent with zeros.
    expect(narrow.sections.profit).toBeUndefined()
  },

  async section(world) {
    const filter = always(world)
    // Each reply has passed its record; the figures must also agree with one another.
    const sales = await reports.section('sales', filter, { by: 'product', pageSize: 10 })
    // Discounts and returns have already been taken off net, so adding them back must give gross:
    // 90 net, 4 discounts and 6 returns make 100.
    expect(sales.metrics.gross).toBe(sales.metrics.net + sales.metrics.discounts + sales.metrics.returns)
    expect(sales.rows).toHaveLength(10)
    const { statement, trend } = await reports.section('profit', filter)
    expect(trend.reduce((sum, month) => sum + month.net_profit, 0)).toBe(statement.net_profit)
    const { metrics, breakdown } = await reports.section('expenses', filter, { by: 'branch' })
    expect(dinars(breakdown.rows)).toBe(metrics.total)
    const { flow } = await reports.section('cashflow', filter, { grain: 'month' })
    // `flow.net` leaves transfers out, so they are added separately to reach the closing balance.
    expect(flow.closing).toBe(flow.opening + flow.net + flow.net_transfers)
    expect(dinars(flow.inflows)).toBe(flow.inflow)
    const cash = await reports.section('cash', filter)
    expect(cash.metrics.closing).toBe(flow.closing)
    const { profit, bridge, cash: change } = await reports.section('equity', filter)
    expect(profit.net_profit + dinars(bridge)).toBe(change.net_change)
    // These calls need no assertion of their own: a reply that does not fit its record makes the
    // call reject, and that fails the test.
    for (const tab of ['customers', 'debts']) await reports.section('customers', filter, { tab })
    for (const tab of ['purchases', 'suppliers', 'debts']) await reports.section('purchases', filter, { tab })
    for (const tab of ['stock', 'low', 'stagnant', 'movements'])
      expect((await reports.section('inventory', filter, { tab })).tab).toBe(tab)
    const returned = await reports.section('invoices', filter, { state: 'returned' })
    expect(returned.pagination.total).toBe(returned.metrics.returned)
    const best = await reports.section('employees', filter, { sort: 'orders' })
    expect(best.totals.sales).toBe(sales.metrics.net)

    // Today's sale shows, and its return takes it back.
    const before = (await reports.section('sales', today)).metrics
    const items = [{ product_id: 1, quantity: 1, price: 9_000 }]
    const order = sell(world.company, { customer_id: 1, branch_id: 1, user_id: 2, items })
    expect((await reports.section('sales', today)).metrics.net).toBe(before.net + 9_000)
    // User 2 made the sale, so a report narrowed to employee 3 must not list it.
    expect((await reports.section('sales', { ...today, employeeId: 3 })).rows).not.toContainEqual(
      expect.objectContaining({ id: order.id }),
    )
    // The return cancels the sale in net, which falls back to its earlier value, yet it stays
    // visible as 9,000 more in returns.
    endOrder(world.company, order, 'راجع', { user_id: 1 })
    expect((await reports.section('sales', today)).metrics).toMatchObject({
      net: before.net,
      returns: before.returns + 9_000,
    })
    await world.signIn('rusul.m')
    await expect(reports.section('equity', filter)).rejects.toMatchObject({ kind: 'forbidden' })
  },

  async export(world) {
    // Awaited one by one, so the pages open in the order of the sections and `pages[0]` belongs to
    // the first of them.
    for (const section of REPORT_SECTIONS) await reports.export(section, 'pdf', section, always(world))
    expect(world.pages[0]?.text).toContain('تقرير المبيعات')
    // The expected path keeps `by` but has neither `page` nor dates: an export is not cut to the
    // page on screen, and a named period sends no empty dates.
    await reports.export('expenses', 'xlsx', 'المصاريف', today, { by: 'branch', page: 3 })
    expect(world.pages.at(-1)?.path).toBe('/reports/api/v2/export/expenses.xlsx?period=today&by=branch')
  },
}
