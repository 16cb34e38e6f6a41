/*
 * Builds the report dashboard in one answer: headline figures, a comparison of three periods, a
 * sales series and a summary for each section. The figures come from the other report modules,
 * each called with the company and a scope; this code chooses the periods, shapes the results and
 * hides what the user may not see. The same functions run again on the earlier period and on the
 * period a year before, so the compared numbers share one definition. Profit is calculated for
 * every caller but enters the answer only after the permission check.
 */
import type { Call } from '../http/call'
import { bestSellers, purchaseFigures, stockFigures } from './goods'
import { cashFigures, expenseFigures, profitOf, total } from './money'
import { customerFigures, invoiceFigures, salesFigures, salesSeries, sellers } from './sales'
import { aYearBefore, before, changePct, type Range, type Scope } from './scope'

/** The sections that a user may open. What a company earns is not for everybody who sees reports. */
export function allowedSections(call: Call): Record<string, boolean> {
  // One permission decides profit, cashflow and equity together. The dashboard tests
  // allowed.profit for its cashflow section too, so giving cashflow a rule of its own means
  // changing that test as well.
  const seesProfit = call.can('view_financial')
  return {
    sales: true,
    profit: seesProfit,
    expenses: true,
    cash: true,
    customers: true,
    purchases: true,
    inventory: true,
    invoices: true,
    employees: true,
    cashflow: seesProfit,
    equity: seesProfit,
  }
}

const pair = ({ from, to }: Range) => [from, to]

export function dashboard(call: Call, scope: Scope) {
  const { company, query } = call
  const allowed = allowedSections(call)
  const earlier = before(scope)
  const sales = salesFigures(company, scope)
  const profit = profitOf(company, scope)
  const spent = expenseFigures(company, scope)
  const cash = cashFigures(company, scope)
  const owed = customerFigures(company, scope)
  const bought = purchaseFigures(company, scope)
  const stock = stockFigures(company, scope)
  // Takes outstanding out, so the invoices section returns the other invoice figures without it.
  const { outstanding, ...invoices } = invoiceFigures(company, scope)
  // Undefined when nothing was sold in the scope; the answer turns it into null.
  const [bestSeller] = bestSellers(company, scope)

  // Builds one headline figure. A null previous value means there is nothing to compare with, and
  // a missing or zero change is neutral. Otherwise a rise is good, unless isCost turns the meaning
  // round: expenses up by 10 percent are bad, down by 10 percent good.
  const kpi = (key: string, label: string, section: string, value: number, previous: number | null, isCost = false) => {
    const change_pct = previous === null ? null : changePct(value, previous)
    const tone = !change_pct ? 'neutral' : change_pct > 0 === !isCost ? 'good' : 'bad'
    return { key, label, value, previous, change_pct, tone, section }
  }
  const then = { sales: salesFigures(company, earlier), profit: profitOf(company, earlier) }
  const spentThen = expenseFigures(company, earlier).total

  const lastYear = aYearBefore(scope)
  // Holds functions, not values, because each figure is worked out for the current, previous and
  // last-year scope when the answer is built.
  const compared = [
    { key: 'sales', label: 'المبيعات', figure: (period: Scope) => salesFigures(company, period).net },
    { key: 'expenses', label: 'المصاريف', figure: (period: Scope) => expenseFigures(company, period).total },
    ...(allowed.profit
      ? [{ key: 'profit', label: 'صافي الربح', figure: (period: Scope) => profitOf(company, period).net_profit }]
      : []),
  ]
  // Without the permission, profit is missing from the headline figures, the comparison and the
  // sections, not sent as null. Spreading false adds no keys, which is how the profit and cashflow
  // sections drop out. The cash figure is compared with the opening balance of the same period,
  // not with the earlier period.
  return {
    comparison_range: { previous: pair(earlier), last_year: pair(lastYear) },
    allowed,
    employee_scoped: scope.employeeId !== null,
    kpis: [
      kpi('sales', 'المبيعات', 'sales', sales.net, then.sales.net),
      ...(allowed.profit ? [kpi('net_profit', 'صافي الربح', 'profit', profit.net_profit, then.profit.net_profit)] : []),
      kpi('expenses', 'المصاريف', 'expenses', spent.total, spentThen, true),
      kpi('cash', 'النقد والبنوك', 'cash', cash.closing, cash.opening),
      kpi('receivables', 'ديون العملاء', 'customers', owed.receivables, null),
      kpi('inventory', 'قيمة المخزون', 'inventory', stock.value, null),
    ],
    comparison: compared.map(({ key, label, figure }) => ({
      key,
      label,
      current: figure(scope),
      previous: figure(earlier),
      last_year: figure(lastYear),
    })),
    sales_series: salesSeries(company, scope, query.text('grain') || 'day').map(({ key, amount }) => ({ key, amount })),
    sections: {
      sales,
      ...(allowed.profit && {
        profit: {
          revenue: profit.net_revenue,
          cogs: profit.cogs,
          expenses: profit.operating_expenses + profit.other_expenses,
          net_profit: profit.net_profit,
        },
        cashflow: { inflow: cash.cash_in, outflow: cash.cash_out, net: cash.cash_in - cash.cash_out },
      }),
      expenses: {
        total: spent.total,
        count: spent.found.length,
        top_category: spent.rows[0] ?? null,
        change_pct: spent.change_pct,
      },
      cash: {
        cash_in: cash.cash_in,
        cash_out: cash.cash_out,
        balance: cash.closing,
        transfers: total(cash.transfers, -1),
      },
      customers: {
        credit_sales: owed.credit_sales,
        collections: owed.collections,
        receivables: owed.receivables,
        top_debtors: owed.debtors.slice(0, 5),
      },
      purchases: {
        total: bought.total,
        supplier_payments: bought.supplier_payments,
        supplier_debts: bought.supplier_debts,
        top_suppliers: bought.suppliers.slice(0, 5),
      },
      inventory: {
        quantity: stock.quantity,
        value: stock.value,
        low_stock: stock.low.length,
        stagnant: stock.idle.length,
        best_seller: bestSeller ?? null,
      },
      invoices,
      employees: {
        top: sellers(company, scope)
          .sort((a, b) => b.sales - a.sales)
          .slice(0, 5)
          .map(({ employee_id, name, sales, collections }) => ({ employee_id, name, sales, collections })),
      },
    },
  }
}
