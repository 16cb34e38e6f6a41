import { isPlainObject, type ToolRecord } from './toolRecords'

const DRAFT_FIELD_LABELS: Record<string, string> = {
  name: 'الاسم',
  sku: 'رمز المنتج',
  barcode: 'الباركود',
  description: 'الوصف',
  buyPrice: 'سعر الشراء',
  salePrice: 'سعر البيع',
  phone: 'الهاتف',
  city: 'المدينة',
  address: 'العنوان',
  note: 'ملاحظة',
  title: 'العنوان',
  amount: 'المبلغ',
  items: 'المنتجات والكميات',
  phone2: 'هاتف إضافي',
  supplier_id: 'رقم المورد',
  order_id: 'رقم الطلب',
  documentNumber: 'رقم المستند',
  supplierInvoiceNo: 'رقم فاتورة المورد',
}
export const draftFieldLabel = (field: string): string =>
  (Object.hasOwn(DRAFT_FIELD_LABELS, field) ? DRAFT_FIELD_LABELS[field] : undefined) ?? field

const KPI_LABELS: Record<string, string> = {
  invoices: 'عدد الفواتير',
  net_sales: 'صافي المبيعات',
  collected: 'المحصّل',
  credit_sales: 'مبيعات آجلة',
  average_invoice: 'متوسط الفاتورة',
  returns: 'المرتجعات',
  cogs: 'كلفة المبيعات',
  gross_profit: 'مجمل الربح',
  operating_expenses: 'المصاريف',
  other_expenses: 'مصاريف أخرى',
  net_profit: 'صافي الربح',
  count: 'العدد',
  amount: 'المبلغ',
  paid: 'المدفوع',
  remaining: 'المتبقي',
  quantity: 'الكمية',
  supplier_debts: 'ديون الموردين',
  receivables: 'ذمم العملاء',
  open_invoices: 'فواتير مفتوحة',
  due_today: 'مستحق اليوم',
  overdue: 'متأخر',
  returns_count: 'عدد المرتجعات',
  returns_amount: 'مبلغ المرتجعات',
  return_rate_percent: 'نسبة المرتجعات %',
  customers: 'العملاء',
  stock_value: 'قيمة المخزون',
  balance: 'الرصيد',
  balance_due: 'المستحق',
  total: 'الإجمالي',
  total_sales: 'إجمالي المبيعات',
  orders_count: 'عدد الطلبات',
  collected_cash: 'النقد المحصّل',
  remaining_receivable: 'متبقٍ آجل',
  total_receivables: 'إجمالي الذمم',
  customers_with_debt: 'عملاء عليهم دين',
  name: 'الاسم',
  customer: 'العميل',
  supplier: 'المورد',
  phone: 'الهاتف',
  date: 'التاريخ',
  due_date: 'تاريخ الاستحقاق',
  days_late: 'أيام التأخير',
  days_overdue: 'أيام التأخير',
  days: 'الأيام',
  status: 'الحالة',
  invoice_no: 'رقم الفاتورة',
  sku: 'الرمز',
  current_stock: 'الرصيد',
  selling_price: 'سعر البيع',
  credit: 'المبلغ',
  label: 'البند',
  last_sale: 'آخر بيع',
  created_at: 'التاريخ',
  city: 'المدينة',
  address: 'العنوان',
  barcode: 'الباركود',
  category: 'الفئة',
}
export const kpiLabel = (key: string): string =>
  (Object.hasOwn(KPI_LABELS, key) ? KPI_LABELS[key] : undefined) ?? key.replaceAll('_', ' ')

const MONEY =
  /amount|total|balance|paid|remaining|sales|price|cost|value|profit|debt|receivable|collected|expenses|returns|credit|due|overdue|cogs|purchases/
const COUNT = /count|invoices|orders|qty|quantity|days|percent|rate|sequence|customers|_id$|^id$|stock$/
const IGNORED = /^(?:id|from|to)$|(?:_id|by)$|revision|image|url|cursor|scope|note|basis|currency|branch|period|as_of/

export const isMoneyKey = (key: string): boolean => MONEY.test(key) && !COUNT.test(key)
/** Technical: neither a figure nor a table column. */
export const isIgnoredKey = (key: string): boolean => IGNORED.test(key)

/** A headline figure of a tool's result. */
export type Kpi = { key: string; label: string; value: number; money: boolean }

export function extractKpis(result: ToolRecord): Kpi[] {
  const parts = [result, result.totals, result.metrics].filter(isPlainObject)
  return parts
    .flatMap(Object.entries)
    .flatMap(([key, value]) =>
      typeof value === 'number' && Number.isFinite(value) && !isIgnoredKey(key)
        ? [{ key, label: kpiLabel(key), value, money: isMoneyKey(key) }]
        : [],
    )
}
