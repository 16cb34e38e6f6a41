import type { WindowId } from '../../state/windows'

export type IntentDomain =
  'customer' | 'product' | 'order' | 'sales' | 'supplier' | 'purchase' | 'expense' | 'cash' | 'agent'

/** One spelling for all the ways to write a word. The guide search and the lists have rules of their own. */
export const normalizeIntentText = (text: string): string =>
  text
    .toLowerCase()
    .replace(/[\u064b-\u0652\u0670\u0640]/g, '')
    .replace(/[أإآٱ]/g, 'ا')
    .replaceAll('ى', 'ي')
    .replaceAll('ة', 'ه')
    .replaceAll('ؤ', 'و')
    .replaceAll('ئ', 'ي')
    .replace(/[^\p{L}\p{N}\s-]/gu, ' ')
    .replace(/\s+/g, ' ')
    .trim()

const normalized = (words: string[]) => words.map(normalizeIntentText)

/** Words that show what a question is about. */
export const DOMAIN_WORDS: Record<IntentDomain, string[]> = {
  customer: normalized(['عميل', 'عملاء', 'زبون', 'زباين', 'زبائن']),
  product: normalized(['منتج', 'مادة', 'مواد', 'بضاعة', 'سلعة', 'مخزون', 'باركود']),
  order: normalized(['طلب', 'اوردر', 'فاتورة']),
  sales: normalized(['مبيعات', 'بيع', 'ربح', 'ارباح', 'تقرير']),
  supplier: normalized(['مورد', 'موردين']),
  purchase: normalized(['مشتريات', 'شراء', 'مشترى']),
  expense: normalized(['مصروف', 'مصاريف', 'صرفيات', 'نفقات']),
  cash: normalized(['صندوق', 'قاصة', 'خزينة', 'نقد', 'كاش']),
  agent: normalized(['مندوب', 'مندوبين', 'سائق', 'نقل', 'شحن']),
}

const tool = (domain: IntentDomain, ...phrases: string[]) => ({ domain, phrases: normalized(phrases) })

/** What each of the server's tools is about, and the phrases that ask for it. */
const TOOL_INTENTS: Record<string, { domain: IntentDomain; phrases: string[] }> = {
  search_customer: tool('customer', 'ابحث عن عميل', 'عميل اسمه', 'رقم العميل'),
  get_customer: tool('customer', 'معلومات العميل', 'عنوان العميل', 'هاتف العميل'),
  get_customer_balance: tool('customer', 'رصيد', 'عليه', 'عليها', 'باقي عليه', 'مطلوب', 'دينه'),
  get_customer_statement: tool('customer', 'كشف العميل', 'كشف حساب', 'حركات العميل', 'فواتير العميل', 'كشف'),
  search_products: tool('product', 'ابحث عن منتج', 'منتج اسمه', 'باركود'),
  get_product: tool('product', 'سعر', 'معلومات المنتج', 'ظاهر بالمتجر'),
  get_product_stock: tool('product', 'رصيد المخزون', 'بالمخزون', 'كمية', 'متوفر', 'موجود', 'كم قطعة'),
  get_low_stock: tool('product', 'منخفض', 'قربت تخلص', 'قرب يخلص', 'نفد', 'نافد', 'خلصت', 'الحد الادنى', 'نواقص'),
  get_product_movements: tool('product', 'حركة المنتج', 'حركات المنتج', 'حركة', 'دخل وطلع', 'تاريخ المنتج'),
  get_stagnant_products: tool('product', 'راكد', 'راكدة', 'ما انباع', 'ما تنباع', 'بطيئة', 'ما تتحرك'),
  search_orders: tool('order', 'طلبات', 'ابحث عن طلب', 'طلب رقم', 'فواتير البيع'),
  get_order: tool('order', 'تفاصيل الطلب', 'تفاصيل الفاتورة', 'مواد الطلب'),
  get_latest_order: tool('order', 'اخر طلب', 'اخر فاتورة', 'احدث طلب'),
  get_daily_sales: tool('sales', 'مبيعات اليوم', 'اليوم', 'دوام', 'ملخص'),
  get_sales_summary: tool('sales', 'تقرير المبيعات', 'مبيعات الشهر', 'مبيعات الاسبوع', 'مبيعات امس', 'فترة'),
  get_period_comparison: tool(
    'sales',
    'قارن',
    'مقارنه',
    'الشهر الماضي',
    'السنه الماضيه',
    'نمو',
    'زياده',
    'نقصان',
    'ربح',
    'ارباح',
    'صافي',
  ),
  get_sales_breakdown: tool(
    'sales',
    'الفروع',
    'فرع',
    'حسب الموظف',
    'الموظفين',
    'حسب الفئه',
    'نقدي واجل',
    'حسب طريقة الدفع',
    'حسب اليوم',
  ),
  get_top_products: tool('sales', 'الاكثر مبيعا', 'الاعلى مبيعا', 'افضل المنتجات', 'الاكثر طلبا'),
  get_sales_returns: tool('sales', 'مرتجع', 'مرتجعات', 'راجع', 'ارجاع', 'نسبة المرتجعات'),
  get_cash_balance: tool('cash', 'رصيد الصندوق', 'صندوق', 'قاصة', 'خزينه', 'النقد المتوفر'),
  get_receivables_summary: tool(
    'customer',
    'ذمم العملاء',
    'ديون العملاء',
    'اكثر العملاء دينا',
    'مستحقات العملاء',
    'ذمم',
  ),
  get_receivables_aging: tool('customer', 'اعمار', 'عمر الدين', 'ديون قديمه', 'متاخره', 'متاخر', 'اعمار الديون'),
  get_overdue_installments: tool('customer', 'قسط', 'اقساط', 'تقسيط', 'الاقساط المتاخره'),
  search_supplier: tool('supplier', 'ابحث عن مورد', 'مورد اسمه', 'شركة'),
  get_supplier_balance: tool('supplier', 'رصيد المورد', 'وضع المورد', 'مستحق', 'مستحقات', 'النا عنده'),
  get_supplier_statement: tool('supplier', 'كشف المورد', 'حركات المورد', 'كشف'),
  get_payables_summary: tool('supplier', 'ذمم الموردين', 'ديون الموردين', 'اكثر مورد', 'المستحق للموردين', 'مستحقات'),
  get_purchases_summary: tool('purchase', 'مشتريات', 'فواتير الشراء', 'غير المسدده', 'غير مسدده', 'ملخص مشتريات'),
  get_expenses: tool('expense', 'مصاريف', 'مصروف', 'صرفيات', 'نفقات', 'حسب الفئه'),
  get_expense_anomalies: tool(
    'expense',
    'غير طبيعي',
    'غير طبيعيه',
    'غير الطبيعيه',
    'مصاريف عاليه',
    'زياده بالمصاريف',
    'شاذه',
    'غريبه',
  ),
  get_duplicate_customers: tool('customer', 'مكرر', 'مكررين', 'نفس الرقم', 'نفس الهاتف', 'تكرار'),
  get_shipping_dues: tool('agent', 'شركات النقل', 'ذمم النقل', 'ذمم شركات'),
  search_delivery_agents: tool('agent', 'مندوب', 'سائق'),
  get_delivery_agent_reports: tool('agent', 'كشوف المندوب', 'كشف المندوب', 'باقي على المندوب'),
  get_agent_report: tool('agent', 'agt'),
  get_pending_agent_reports: tool('agent', 'معلقه', 'بانتظار التنفيذ', 'كشوف المندوبين'),
}

/** Nothing for a tool that a newer server has added. */
export const toolIntent = (name: string) => (Object.hasOwn(TOOL_INTENTS, name) ? TOOL_INTENTS[name] : undefined)

export const WINDOW_DOMAINS: Partial<Record<WindowId, IntentDomain>> = {
  customers: 'customer',
  products: 'product',
  pos: 'product',
  orders: 'order',
  purchases: 'purchase',
  suppliers: 'supplier',
  reports: 'sales',
  expenses: 'expense',
  shipping: 'agent',
  finance: 'cash',
}

/** The tool that finds a record's id for the others of its domain. */
export const DOMAIN_SEARCH: Partial<Record<IntentDomain, string>> = {
  customer: 'search_customer',
  product: 'search_products',
  supplier: 'search_supplier',
  agent: 'search_delivery_agents',
  order: 'search_orders',
}
