import type { ReportSection } from '../../../shared/reports'
import { baghdadText } from '../company/time'
import type { PrintedTable } from '../output/printPage'
import type { echo } from './scope'

type Row = Record<string, unknown>
export interface Report extends Row {
  filters: ReturnType<typeof echo>
  rows?: Row[]
  pagination?: { total_pages: number }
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
export const reportTitle = (section: ReportSection) => TITLES[section]

/** The parts of a report that are printed, in their order; the others repeat them. */
const PARTS: Record<string, string> = {
  metrics: 'الخلاصة',
  totals: 'الخلاصة',
  statement: 'قائمة الدخل',
  previous: 'الفترة السابقة',
  flow: 'الخلاصة',
  position: 'المركز المالي الآن',
  cash: 'النقد',
  profit: 'ربح الفترة',
  bridge: 'أين ذهب الربح',
  assets: 'الأصول',
  liabilities: 'الالتزامات',
  inflows: 'التدفقات الداخلة',
  outflows: 'التدفقات الخارجة',
  breakdown: 'التجميع',
  aging: 'أعمار الديون',
  by_supplier: 'حسب المورد',
  best_sellers: 'الأكثر مبيعاً',
  accounts: 'الحسابات المالية',
  trend: 'تطور الربح',
  series: 'التدفق عبر الزمن',
  transfers: 'التحويلات بين الحسابات',
  rows: 'التفاصيل',
}

/** Fields in the order of their columns or lines. */
const FIELDS: Record<string, string> = {
  date: 'التاريخ',
  id: 'الرقم',
  invoice_id: 'الفاتورة',
  invoice_no: 'الفاتورة',
  name: 'الاسم',
  label: 'البند',
  customer: 'العميل',
  supplier: 'المورد',
  product: 'المنتج',
  phone: 'الهاتف',
  employee: 'الموظف',
  branch: 'الفرع',
  account: 'الحساب',
  category: 'التصنيف',
  description: 'البيان',
  from: 'من',
  to: 'إلى',
  due_date: 'تاريخ الاستحقاق',
  days_overdue: 'أيام التأخير',
  sku: 'SKU',
  type: 'النوع',
  quantity: 'الكمية',
  threshold: 'الحد الأدنى',
  shortage: 'النقص',
  days: 'أيام بلا بيع',
  orders: 'عدد الطلبات',
  invoices: 'عدد الفواتير',
  count: 'العدد',
  items: 'المنتجات المباعة',
  opening: 'الرصيد الافتتاحي',
  gross: 'الإجمالي',
  gross_revenue: 'الإيرادات',
  returns: 'المرتجعات',
  discounts: 'الخصومات',
  discount: 'الخصم',
  total: 'الصافي',
  net_revenue: 'صافي الإيرادات',
  cogs: 'تكلفة البضاعة المباعة',
  gross_profit: 'إجمالي الربح',
  operating_expenses: 'المصاريف التشغيلية',
  other_expenses: 'مصاريف أخرى',
  average: 'المتوسط',
  average_cost: 'متوسط التكلفة',
  sale_price: 'سعر البيع',
  amount: 'المبلغ',
  value: 'القيمة',
  sales: 'المبيعات',
  collections: 'التحصيلات',
  purchases: 'المشتريات',
  credit_sales: 'المبيعات الآجلة',
  receivables: 'إجمالي الدين',
  overdue: 'المتأخر',
  supplier_debts: 'ديون الموردين',
  paid: 'المدفوع',
  total_paid: 'المدفوع',
  remaining: 'المتبقي',
  outstanding: 'المتبقي للتحصيل',
  debt: 'الدين',
  balance: 'الرصيد',
  cash_in: 'داخل',
  cash_out: 'خارج',
  inflow: 'داخل',
  outflow: 'خارج',
  transfers: 'التحويلات',
  revenue: 'الإيرادات',
  profit: 'الربح',
  commission: 'العمولة',
  net_profit: 'صافي الربح',
  net: 'الصافي',
  net_transfers: 'صافي التحويلات',
  net_change: 'التغيّر في النقد',
  closing: 'الرصيد الختامي',
  total_assets: 'إجمالي الأصول',
  total_liabilities: 'إجمالي الالتزامات',
  equity: 'حقوق الملكية',
  low_stock: 'المنتجات الناقصة',
  stagnant: 'المنتجات الراكدة',
  stagnant_value: 'رأس المال المجمد',
  last_sale: 'آخر بيع',
  last_purchase: 'آخر عملية شراء',
  last_movement: 'آخر حركة',
  state: 'الحالة',
}

interface Part extends PrintedTable {
  title: string
}

/** Numbers that name a record are no amounts. */
const NAMES = ['id', 'invoice_id']

function cell(value: unknown, field = '') {
  if (typeof value === 'number') return NAMES.includes(field) ? `#${value}` : value
  const text = String(value ?? '')
  return /^\d{4}-\d\d-\d\dT/.test(text) ? baghdadText(text) : text
}

function listPart(title: string, list: Row[]): Part {
  const [first = {}] = list
  // The months of a series have no name but their key.
  const names = 'label' in first || 'name' in first || !('key' in first) ? FIELDS : { key: 'الفترة', ...FIELDS }
  const fields = Object.keys(names).filter((field) => field in first)
  return {
    title,
    columns: fields.map((field) => names[field as keyof typeof names] ?? ''),
    rows: list.map((row) => fields.map((field) => cell(row[field], field))),
  }
}

function linesPart(title: string, figures: Row): Part {
  const fields = Object.keys(FIELDS).filter((field) => typeof figures[field] === 'number')
  return {
    title,
    columns: ['البند', 'القيمة'],
    rows: fields.map((field) => [FIELDS[field] ?? '', cell(figures[field])]),
  }
}

/** What a section holds, as tables one after the other. */
export function reportTables(report: Row): Part[] {
  return Object.keys(PARTS).flatMap((name) => {
    const title = PARTS[name] ?? ''
    const part = report[name]
    if (Array.isArray(part)) return [listPart(title, part)]
    if (typeof part !== 'object' || part === null) return []
    if ('rows' in part) return [listPart(title, part.rows as Row[])]
    const inner = Object.fromEntries(Object.entries(part).filter(([, value]) => Array.isArray(value)))
    return [linesPart(title, part as Row), ...reportTables(inner)]
  })
}
