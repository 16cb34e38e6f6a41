/*
 * Checks that figures repeated across the reports agree with one another. One dev server with
 * sample data serves the whole table of cases: it starts before the first and closes after the
 * last. Each case signs in, reads the dashboard and each report section over HTTP for its period,
 * then compares the numbers they share: net sales, profit, expenses, receivables, inventory and
 * cash. Cases without a branch go on to compare the accounting endpoints as well.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createDevServer, type DevServer } from '../../dev/server/server'
import { REPORT_SECTIONS, type ReportSection } from '../../shared/reports'
import type { DashboardReport, SectionReports } from '../../src/api/kestav/reports'

let server: DevServer
beforeAll(async () => {
  // An afternoon in the middle of a month: each period has had its sales.
  server = await createDevServer({ products: 300, orders: 300, now: () => new Date('2026-05-20T15:00:00+03:00') })
})
afterAll(() => server.close())

type Trial = { data: { rows: { code: string; balance: number }[]; profit: number } }

test.each([
  ['today', null],
  ['this_month', null],
  ['last_month', null],
  ['this_month', 1],
])('the figures of %s agree wherever they show (branch: %s)', async (period, branch) => {
  const { sessions } = server.company
  // The branch lives in the session alone: no path below names it, so this cookie is what narrows
  // the replies. With null the session covers the whole company.
  const cookie = sessions.start(server.company.userNamed('zainab.k').id, branch)
  async function read<Reply>(path: string): Promise<Reply> {
    const reply = await fetch(`${server.url}${path}`, { headers: { cookie } })
    // The cast checks nothing, and neither does the HTTP status, so an error reply would surface
    // below as a missing field.
    return (await reply.json()) as Reply
  }
  const { filters, kpis, sections, comparison, sales_series } = await read<DashboardReport>(
    `/reports/api/v2/dashboard?period=${period}&grain=day`,
  )
  // The callback is async, so the sections are fetched at the same time; each promise yields a
  // [name, reply] pair for `Object.fromEntries`.
  const replies = REPORT_SECTIONS.map(async (name) => [
    name,
    await read(`/reports/api/v2/section/${name}?period=${period}`),
  ])
  const report = Object.fromEntries(await Promise.all(replies)) as { [name in ReportSection]: SectionReports[name] }
  const figure = (key: string) => kpis.find((kpi) => kpi.key === key)?.value
  const total = (rows: { amount: number }[]) => rows.reduce((sum, row) => sum + row.amount, 0)

  const { net } = report.sales.metrics
  // Seven places that state net sales are compared as one array, so a failure shows at once which
  // of them departs from `net`.
  expect([
    figure('sales'),
    sections.sales?.net,
    comparison[0]?.current,
    total(sales_series),
    total(report.sales.breakdown.rows),
    report.profit.statement.net_revenue,
    report.employees.totals.sales,
  ]).toEqual(Array(7).fill(net))
  expect(report.profit.statement).toMatchObject({
    gross_revenue: report.sales.metrics.gross,
    gross_profit: report.sales.metrics.gross_profit,
    net_profit: figure('net_profit'),
  })
  expect(report.equity.profit.net_profit).toBe(figure('net_profit'))
  expect(report.expenses.metrics.total).toBe(figure('expenses'))
  expect(report.customers.metrics.receivables).toBe(figure('receivables'))
  expect(report.inventory.metrics.value).toBe(figure('inventory'))

  const { opening, closing, inflow, outflow, net_transfers } = report.cashflow.flow
  // For example, opening 100, inflow 50, outflow 30 and net transfers 0 must close at 120.
  expect(closing).toBe(opening + inflow - outflow + net_transfers)
  expect([figure('cash'), report.cash.metrics.closing, report.equity.cash.closing]).toEqual([closing, closing, closing])
  // The bridge holds signed amounts that lead from profit to the change in cash: a profit of 50
  // with a bridge of -20 needs cash to rise by 30.
  expect(report.equity.profit.net_profit + total(report.equity.bridge)).toBe(closing - opening)

  expect(report.equity.position.assets.find(({ label }) => label === 'المخزون')?.amount).toBe(figure('inventory'))
  expect(report.equity.position.assets.find(({ label }) => label === 'ذمم العملاء')?.amount).toBe(figure('receivables'))

  // The accountant reads the whole company in the books, and a customer's account is the whole company's, too.
  if (branch) return
  const debts = await read<{ value: number }>('/api/v1/desktop/workspace/receivables')
  expect(debts.value).toBe(figure('receivables'))
  // The dates come from the dashboard's own reply, so the trial balance covers exactly the days
  // that the named period was resolved to.
  const { data } = await read<Trial>(
    `/api/finance/reports/trial-balance?date_from=${filters.date_from}&date_to=${filters.date_to}`,
  )
  expect(data.rows.find(({ code }) => code === '4100')?.balance).toBe(net)
  expect(data.profit).toBe(figure('net_profit'))
})
