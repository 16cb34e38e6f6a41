import type { ToolSource } from '../../navigation/assistantStore'
import type { NavigationTarget } from '../../navigation/navigationTarget'
import { canOpenWindow } from '../../navigation/windowAccess'
import { SessionStore } from '../../state/session'
import type { WindowId } from '../../state/windows'

export type ToolRecord = Record<string, unknown>

/** A result or a record, as opposed to a list of them. */
export const isPlainObject = (value: unknown): value is ToolRecord =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

const TOOL_TITLES: Record<string, string> = {
  search_customer: 'بحث العملاء',
  get_customer: 'ملف العميل',
  get_customer_balance: 'رصيد العميل',
  get_customer_statement: 'كشف العميل',
  search_products: 'بحث المنتجات',
  get_product: 'ملف المنتج',
  get_product_stock: 'رصيد المخزون',
  get_low_stock: 'المخزون المنخفض',
  search_orders: 'بحث الطلبات',
  get_order: 'تفاصيل الطلب',
  get_latest_order: 'آخر طلب',
  get_daily_sales: 'مبيعات اليوم',
  get_sales_summary: 'تقرير المبيعات',
  get_cash_balance: 'الصندوق',
  get_receivables_summary: 'ذمم العملاء',
  get_payables_summary: 'ذمم الموردين',
  search_supplier: 'بحث الموردين',
  get_supplier_balance: 'رصيد المورد',
  get_supplier_statement: 'كشف المورد',
  get_expenses: 'المصاريف',
  get_top_products: 'المنتجات الأكثر مبيعاً',
  get_shipping_dues: 'ذمم شركات النقل',
  search_delivery_agents: 'بحث المندوبين',
  get_delivery_agent_reports: 'كشوف المندوب',
  get_agent_report: 'تفاصيل كشف المندوب',
  get_pending_agent_reports: 'كشوف المندوب المعلقة',
  get_period_comparison: 'مقارنة الفترات',
  get_sales_breakdown: 'تقسيم المبيعات',
  get_purchases_summary: 'ملخص المشتريات',
  get_receivables_aging: 'أعمار الذمم',
  get_sales_returns: 'المرتجعات',
  get_overdue_installments: 'الأقساط المتأخرة',
  get_stagnant_products: 'المنتجات الراكدة',
  get_product_movements: 'حركة المنتج',
  get_expense_anomalies: 'مصاريف غير طبيعية',
  get_duplicate_customers: 'عملاء مكررون',
}
export const toolTitle = (name: string): string =>
  (Object.hasOwn(TOOL_TITLES, name) ? TOOL_TITLES[name] : undefined) ?? name

/** The first list that a result holds under one of these names is its records. */
const LIST_KEYS = [
  'results',
  'matches',
  'items',
  'rows',
  'customers',
  'products',
  'orders',
  'suppliers',
  'reports',
  'agents',
  'purchases',
  'oldest_open_invoices',
]
const ID_KEYS = ['id', 'invoice_id', 'customer_id', 'product_id', 'supplier_id']

export function extractRecords(value: unknown): ToolRecord[] {
  if (Array.isArray(value)) return value.filter(isPlainObject)
  if (!isPlainObject(value)) return []
  const list = LIST_KEYS.map((key) => value[key]).find(Array.isArray)
  if (list) return list.filter(isPlainObject)
  return ID_KEYS.some((key) => key in value) ? [value] : []
}

/** By the words of a tool's name; the first that fits counts. */
const TOOL_WINDOWS: [RegExp, WindowId][] = [
  [/customer|receivable|installment/, 'customers'],
  [/purchase/, 'purchases'],
  [/product|stock/, 'products'],
  [/supplier|payable/, 'suppliers'],
  [/order/, 'orders'],
  [/sales|period/, 'reports'],
  [/expense/, 'expenses'],
  [/shipping|agent/, 'shipping'],
]
/** Where the records of a tool are at home. */
export const toolWindow = (name: string): WindowId | undefined => TOOL_WINDOWS.find(([words]) => words.test(name))?.[1]

const ID_FIELDS: Partial<Record<WindowId, string[]>> = {
  customers: ['customer_id'],
  products: ['product_id'],
  suppliers: ['supplier_id'],
  orders: ['order_id', 'invoice_id'],
  purchases: ['purchase_id'],
}

/** The place that shows a record; none when it has no window or the user may not open it. */
export function recordTarget({ name }: Pick<ToolSource, 'name'>, record: ToolRecord): NavigationTarget | undefined {
  const window = toolWindow(name)
  if (!window || !canOpenWindow(window, SessionStore.getState().session)) return undefined
  if (window === 'shipping' || window === 'reports') return { window }
  const field = [...(ID_FIELDS[window] ?? []), 'id'].find((key) => Object.hasOwn(record, key))
  const value = field && record[field]
  const entityId = typeof value === 'string' && /^\d+$/.test(value) ? Number(value) : value
  return typeof entityId === 'number' && Number.isSafeInteger(entityId) && entityId > 0
    ? { window, entityId }
    : undefined
}
