/*
 * Turns the data of a report section into titled tables for printing and for the spreadsheet. The
 * dictionaries do two jobs: they translate names, and the order of their keys decides which parts,
 * columns and lines appear and where. reportTables() walks through the parts, looks at the shape
 * of each one and hands it to listPart(), linesPart() or incomePart(); cell() then settles single
 * values. A field that has no entry in the dictionaries is left out without an error, so a new
 * figure in a report needs a name here before it is printed.
 */
import type { ReportSection } from '../../../shared/reports'
import type { PrintedTable } from '../output/printPage'
import type { echo } from './scope'

type Row = Record<string, unknown>
/**
 * Rows and pagination are optional because sections such as profit and equity have no paged list.
 * The rest stays loosely typed and is told apart by its shape when printed.
 */
export interface Report extends Row {
  filters: ReturnType<typeof echo>
  rows?: Row[]
  pagination?: { total_pages: number }
}

/**
 * Typed by ReportSection, so a section added there without a title here does not compile.
 */
const TITLES: Record<ReportSection, string> = {
  sales: 'المبيعات',
  profit: 'الأرباح والخسائر',
  expenses: 'المصاريف',
  cash: 'النقد والبنوك',
  customers: 'العملاء والديون',
  purchases: 'المشتريات والموردين',
  inventory: 'المخزون',
  invoices: 'الفواتير',
  employees: 'أداء الموظفين',
  cashflow: 'التدفق النقدي',
  equity: 'المركز المالي',
}
export const reportTitle = (section: ReportSection) => TITLES[section]

/** The parts of a report that are printed, in their order; the others repeat them. */
const PARTS: Record<string, string> = {
  metrics: 'الخلاصة',
  totals: 'الخلاصة',
  statement: 'قائمة الدخل',
  margins: 'هوامش الربح',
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
  direction: 'الاتجاه',
  source: 'المصدر',
  sale_type: 'طريقة الدفع',
  payment_method: 'طريقة الدفع',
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
  inventory_losses: 'صافي خسائر المخزون / العكس',
  other_expenses: 'الاستهلاك ومصاريف أخرى',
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
  cash_in: 'داخل',
  cash_out: 'خارج',
  inflow: 'داخل',
  outflow: 'خارج',
  balance: 'الرصيد',
  transfers: 'التحويلات',
  revenue: 'الإيرادات',
  profit: 'الربح',
  commission: 'العمولة',
  net_profit: 'صافي الربح',
  gross_margin_pct: 'هامش الربح الإجمالي %',
  net_margin_pct: 'هامش صافي الربح %',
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
  note: 'ملاحظة',
  state: 'الحالة',
}

/** What the key figures of a section are called, where the names above would not do. */
const FIGURES: Record<string, string> = {
  gross: 'إجمالي المبيعات',
  net: 'صافي المبيعات',
  invoices: 'عدد الفواتير',
  average: 'متوسط الفاتورة',
  cash_in: 'إجمالي المقبوضات',
  cash_out: 'إجمالي المدفوعات',
  due_today: 'المستحق اليوم',
  change_pct: 'التغير عن الفترة السابقة %',
}
/**
 * For invoices, names like paid and total mean counts or sums of invoices, not the money columns
 * of FIELDS, so they need a list of their own. It is also spread into CHOICES, where it names the
 * chosen state.
 */
const INVOICE_FIGURES = {
  total: 'إجمالي الفواتير',
  amount: 'قيمة الفواتير السارية',
  outstanding: 'المتبقي للتحصيل',
  paid: 'المدفوعة',
  partial: 'الجزئية',
  credit: 'الآجلة',
  cancelled: 'الملغاة',
  returned: 'المرتجعة',
}

/** The server's words as they are read. */
const WORDS: Record<string, Record<string, string>> = {
  type: { cash: 'صندوق نقدي', bank: 'بنك', wallet: 'محفظة' },
  direction: { in: 'إدخال', out: 'إخراج' },
  sale_type: { cash: 'نقدي', credit: 'آجل', bank: 'بنك' },
}

/** What was chosen on screen: a grouping, a tab or a state. */
const CHOICES: Record<string, string> = {
  day: 'اليوم',
  week: 'الأسبوع',
  month: 'الشهر',
  product: 'المنتج',
  category: 'التصنيف',
  employee: 'الموظف',
  branch: 'الفرع',
  customer: 'العميل',
  payment: 'طريقة الدفع',
  account: 'الحساب المالي',
  customers: 'العملاء',
  debts: 'الديون',
  purchases: 'المشتريات',
  suppliers: 'الموردون',
  stock: 'حالة المخزون',
  low: 'الناقصة',
  stagnant: 'الراكدة',
  movements: 'حركة المخزون',
  ...INVOICE_FIGURES,
}
/**
 * Adds the choice to the title only if it has a name: the state 'paid' is appended, while 'all' or
 * a missing choice leaves the title as it is. hasOwn() keeps words such as 'constructor' from
 * matching inherited members.
 */
const chosen = (title: string, choice: unknown) =>
  Object.hasOwn(CHOICES, String(choice)) ? `${title}: ${CHOICES[String(choice)]}` : title

/**
 * The title is split off again by the caller; the rest is the table as the printer takes it.
 */
interface Part extends PrintedTable {
  title: string
}

/** Numbers that name a record are no amounts. */
const NAMES = ['id', 'invoice_id']

/**
 * Numbers stay numbers so that the output can format them, except record ids: 42 becomes #42 under
 * id but remains 42 under amount. Null and undefined become an empty cell. Only the fields in
 * WORDS have their values translated; other text passes unchanged.
 */
function cell(value: unknown, field = '') {
  if (typeof value === 'number') return NAMES.includes(field) ? `#${value}` : value
  const text = String(value ?? '')
  return WORDS[field]?.[text] ?? text
}

function listPart(title: string, list: Row[]): Part {
  // The first row decides the columns for the whole list, so all rows must have the same fields.
  // An empty list gives a table without columns or rows.
  const [first = {}] = list
  // The months of a series have no name but their key.
  const names = 'label' in first || 'name' in first || !('key' in first) ? FIELDS : { key: 'الفترة', ...FIELDS }
  // Runs over the names and not over the row, which gives the columns the order of FIELDS and
  // drops fields like customer_id.
  const fields = Object.keys(names).filter((field) => field in first)
  return {
    title,
    columns: fields.map((field) => names[field as keyof typeof names] ?? ''),
    rows: list.map((row) => fields.map((field) => cell(row[field], field))),
  }
}

function linesPart(title: string, figures: Row, names: Record<string, string> = FIELDS): Part {
  // Only numbers become lines, so notes, nested lists and figures withheld as null disappear,
  // while a 0 is still printed.
  const fields = Object.keys(names).filter((field) => typeof figures[field] === 'number')
  return {
    title,
    columns: ['البند', 'القيمة'],
    rows: fields.map((field) => [names[field] ?? '', cell(figures[field])]),
  }
}

/** The losses of stock have a line of their own. */
const statementLines = (statement: Row) => ({
  ...statement,
  other_expenses: Number(statement.other_expenses) - Number(statement.inventory_losses),
})

/**
 * Stock losses are taken out of the other expenses for both periods first: 50 with losses of 20
 * prints as 30 and 20, so the lines do not count them twice.
 */
function incomePart(title: string, statement: Row, previous: Row): Part {
  // Needed only for its values, hence the empty title. Lines are matched by position, which holds
  // because both statements have the same numeric fields in the order of FIELDS.
  const then = linesPart('', statementLines(previous)).rows
  const { rows } = linesPart(title, statementLines(statement))
  return {
    title,
    columns: ['البند', 'هذه الفترة', 'الفترة السابقة'],
    rows: rows.map((row, index) => [...row, then[index]?.[1] ?? 0]),
  }
}

/** What a section holds, as tables one after the other. */
export function reportTables(report: Row): Part[] {
  // Going through PARTS instead of the report fixes the order of the tables and passes over parts
  // without a title, such as filters and pagination.
  return Object.keys(PARTS).flatMap((name) => {
    const title = PARTS[name] ?? ''
    const part = report[name]
    // Only the detail rows depend on the tab or state chosen on screen, so only their title
    // mentions it.
    if (Array.isArray(part))
      return [listPart(name === 'rows' ? chosen(title, report.tab ?? report.state) : title, part)]
    if (typeof part !== 'object' || part === null) return []
    const figures = part as Row
    // A breakdown wraps its rows together with the grouping, which goes into the title.
    if ('rows' in figures) return [listPart(chosen(title, figures.by), figures.rows as Row[])]
    if (name === 'statement') return [incomePart(title, figures, report.previous as Row)]
    if (name === 'metrics') {
      // Only the invoice metrics have a cancelled count, and that tells them apart. For the others
      // FIGURES comes second, so its wording wins while names that FIELDS already has keep their
      // place; new ones follow at the end.
      return [linesPart(title, figures, 'cancelled' in figures ? INVOICE_FIGURES : { ...FIELDS, ...FIGURES })]
    }
    // A part may hold lists of its own, as position holds assets and liabilities. Its numbers are
    // printed first, then the lists through a second call. Only arrays are passed down, so the
    // recursion ends there.
    const inner = Object.fromEntries(Object.entries(part).filter(([, value]) => Array.isArray(value)))
    return [linesPart(title, figures), ...reportTables(inner)]
  })
}
