import type { ReportSection } from '../../../shared/reports'
import { Call } from '../http/call'
import { forbidden, notFound } from '../http/refusal'
import type { Group } from '../http/router'
import { type PrintedTable, printPage } from '../output/printPage'
import { type Cell, spreadsheet } from '../output/spreadsheet'
import { allowedSections, dashboard } from './dashboard'
import { inventory, purchases } from './goods'
import { cash, cashflow, equity, expenses, profit } from './money'
import { customers, employees, invoices, sales } from './sales'
import { echo, type Scope, scopeOf } from './scope'

const SECTION = '{section:[a-z]+}'

export const reports: Group = {
  success: {
    'GET /reports/api/v2/meta': ['view_reports', meta],
    'GET /reports/api/v2/dashboard': ['view_reports', (call) => withEcho(call, dashboard)],
    [`GET /reports/api/v2/section/${SECTION}`]: ['view_reports', section],
  },
  raw: {
    [`GET /reports/api/v2/print/${SECTION}`]: ['view_reports', print],
    [`GET /reports/api/v2/export/${SECTION}.xlsx`]: ['view_reports', sheet],
  },
}

const SECTIONS: Record<ReportSection, (call: Call, scope: Scope) => object> = {
  sales,
  profit,
  expenses,
  cash,
  customers,
  purchases,
  inventory,
  invoices,
  employees,
  cashflow,
  equity,
}

function meta(call: Call) {
  const { company } = call
  return {
    company: company.name,
    sections: allowedSections(call),
    can_export: true,
    can_pick_branch: call.branchId === null,
    branches: company.branches.rows
      .filter((branch) => branch.is_active && call.sees(branch.id))
      .map(({ id, name }) => ({ id, name })),
    employees: company.users.rows.filter((user) => user.active).map(({ id, name }) => ({ id, name })),
  }
}

function withEcho(call: Call, read: (call: Call, scope: Scope) => object): Report {
  const scope = scopeOf(call)
  return { filters: echo(call, scope), ...read(call, scope) }
}

type Row = Record<string, unknown>
interface Report {
  filters: ReturnType<typeof echo>
  rows?: Row[]
  trend?: Row[]
  series?: Row[]
  bridge?: Row[]
}

function section(call: Call) {
  const name = call.word('section')
  if (!Object.hasOwn(SECTIONS, name)) throw notFound()
  if (!allowedSections(call)[name]) throw forbidden('ليست لديك صلاحية هذا التقرير.')
  return withEcho(call, SECTIONS[name as ReportSection])
}

const COLUMNS: Record<string, string> = {
  id: 'الرقم',
  invoice_id: 'الفاتورة',
  invoice_no: 'الفاتورة',
  date: 'التاريخ',
  due_date: 'تاريخ الاستحقاق',
  days_overdue: 'أيام التأخير',
  name: 'الاسم',
  customer: 'العميل',
  supplier: 'المورد',
  product: 'المنتج',
  phone: 'الهاتف',
  employee: 'الموظف',
  branch: 'الفرع',
  account: 'الحساب',
  category: 'التصنيف',
  description: 'البيان',
  sku: 'SKU',
  type: 'النوع',
  quantity: 'الكمية',
  orders: 'عدد الطلبات',
  invoices: 'عدد الفواتير',
  gross: 'الإجمالي',
  discount: 'الخصم',
  total: 'الصافي',
  amount: 'المبلغ',
  value: 'القيمة',
  sales: 'المبيعات',
  collections: 'التحصيلات',
  purchases: 'المشتريات',
  paid: 'المدفوع',
  total_paid: 'المدفوع',
  remaining: 'المتبقي',
  debt: 'الدين',
  balance: 'الرصيد',
  cash_in: 'داخل',
  cash_out: 'خارج',
  inflow: 'داخل',
  outflow: 'خارج',
  net: 'الصافي',
  key: 'الفترة',
  label: 'البند',
  revenue: 'الإيرادات',
  net_profit: 'صافي الربح',
  profit: 'الربح',
  state: 'الحالة',
}

/** The rows of a section as a table; of a statement without rows its series or lines. As many as a page can hold. */
function table(call: Call): { table: PrintedTable; from: string; to: string } {
  const { company, request, session } = call
  const query = { ...request.query, page_size: '500' }
  const whole = new Call(company, { ...request, query }, { section: call.word('section') }, session)
  const { filters, rows, trend, series, bridge } = section(whole)
  const found = rows ?? trend ?? series ?? bridge ?? []
  const fields = Object.keys(COLUMNS).filter((field) => found[0] && field in found[0])
  return {
    from: filters.date_from,
    to: filters.date_to,
    table: {
      columns: fields.map((field) => COLUMNS[field] ?? ''),
      rows: found.map((row) =>
        fields.map((field): Cell => {
          const value = row[field]
          return typeof value === 'number' ? value : String(value ?? '')
        }),
      ),
    },
  }
}

const TITLES: Record<ReportSection, string> = {
  sales: 'المبيعات',
  profit: 'الأرباح والخسائر',
  expenses: 'المصاريف',
  cash: 'النقد والبنوك',
  customers: 'العملاء والديون',
  purchases: 'المشتريات والموردين',
  inventory: 'المخزون',
  invoices: 'الفواتير',
  employees: 'الموظفون',
  cashflow: 'التدفق النقدي',
  equity: 'المركز المالي',
}

function print(call: Call) {
  const { table: found, from, to } = table(call)
  return printPage(call.company, {
    title: `تقرير ${TITLES[call.word('section') as ReportSection]}`,
    facts: [
      ['من', from],
      ['إلى', to],
    ],
    table: found,
  })
}

function sheet(call: Call) {
  const { columns, rows } = table(call).table
  return spreadsheet([columns, ...rows])
}
