import type { Permission } from '../../shared/session'
import type { WindowId } from '../state/windows'
import type { Icon } from './icon'
import { WindowRegistry } from './windowRegistry'

export type NavigationItem = {
  /** Also names the page among the stored favourites and recent pages. */
  id: string
  label: string
  description?: string
  icon: Icon
  /** Searched, never shown. */
  keywords: string[]
  permission?: Permission
  target: { kind: 'window'; window: WindowId } | { kind: 'run'; run: () => void }
}
export type NavigationSection = { id: string; title: string; icon: Icon; items: NavigationItem[] }

export const NavigationTree: NavigationSection[] = [
  {
    id: 'finance',
    title: 'الحسابات والمالية',
    icon: WindowRegistry.finance.icon,
    items: [
      {
        id: 'customers',
        label: 'العملاء',
        description: 'ملفات العملاء والديون والفواتير والأقساط وكشوف الحساب',
        keywords: ['زبائن', 'زبون', 'عميل', 'ديون', 'أقساط', 'customer', 'customers'],
        permission: 'manage_customers',
        icon: WindowRegistry.customers.icon,
        target: { kind: 'window', window: 'customers' },
      },
      {
        id: 'finance',
        label: 'الحسابات',
        description: 'القبض والصرف والقروض والسلف والصناديق',
        keywords: ['قبض', 'صرف', 'قرض', 'سلف', 'صندوق', 'finance'],
        permission: 'finance.view',
        icon: WindowRegistry.finance.icon,
        target: { kind: 'window', window: 'finance' },
      },
      {
        id: 'expenses',
        label: 'المصاريف',
        description: 'مصاريف الشركة اليومية والمتكررة والمجدولة',
        keywords: ['مصروف', 'مصاريف', 'نفقات', 'ايجار', 'رواتب', 'كهرباء', 'expenses', 'expense'],
        permission: 'view_expenses',
        icon: WindowRegistry.expenses.icon,
        target: { kind: 'window', window: 'expenses' },
      },
    ],
  },
  {
    id: 'pricing',
    title: 'التسعير',
    icon: WindowRegistry.pricing.icon,
    items: [
      {
        id: 'pricing-center',
        label: 'التسعير',
        description: 'قواعد هامش الربح، تحديث الأسعار جماعياً بالموافقة، والعروض بتاريخ',
        keywords: ['تسعير', 'اسعار', 'سعر', 'هامش', 'ربح', 'عرض', 'تخفيض', 'خصم', 'pricing'],
        icon: WindowRegistry.pricing.icon,
        target: { kind: 'window', window: 'pricing' },
      },
    ],
  },
  {
    id: 'store-analytics',
    title: 'تحليلات المتجر',
    icon: WindowRegistry.storeAnalytics.icon,
    items: [
      {
        id: 'store-analytics-center',
        label: 'تحليلات المتجر الإلكتروني',
        description: 'الزيارات والبحث بلا نتائج، مسار الشراء، المبيعات الفعلية، أثر التوصيات، وسرعة المتجر',
        keywords: ['تحليلات', 'احصائيات', 'متجر', 'زيارات', 'بحث', 'تحويل', 'توصيات', 'سرعة', 'analytics'],
        icon: WindowRegistry.storeAnalytics.icon,
        target: { kind: 'window', window: 'storeAnalytics' },
      },
      {
        id: 'store-product-links',
        label: 'توصيات المتجر',
        description: 'تأكيد الملحقات المتوافقة، الترقيات، الباقات، ومعاينة ما يراه الزبون في صفحة المنتج',
        keywords: ['توصيات', 'ملحقات', 'متوافق', 'باقة', 'باقات', 'ترقية', 'حامل', 'recommendations', 'bundle'],
        icon: WindowRegistry.productLinks.icon,
        target: { kind: 'window', window: 'productLinks' },
      },
    ],
  },
  {
    id: 'catalog',
    title: 'الكتالوج',
    icon: WindowRegistry.catalog.icon,
    items: [
      {
        id: 'catalog-center',
        label: 'الكتالوج الرئيسي',
        description: 'موديلات ومواصفات وصور للمتجر، إضافة ذكية واستيراد قوائم الموردين',
        keywords: ['كتالوج', 'موديل', 'باركود', 'استيراد', 'مواصفات', 'صور', 'مورد', 'catalog'],
        icon: WindowRegistry.catalog.icon,
        target: { kind: 'window', window: 'catalog' },
      },
    ],
  },
  {
    id: 'permissions',
    title: 'الصلاحيات',
    icon: WindowRegistry.permissions.icon,
    items: [
      {
        id: 'permissions-center',
        label: 'الصلاحيات والأدوار',
        description: 'صلاحيات كل موظف وأدواره واستثناءاته الفردية',
        keywords: ['صلاحيات', 'صلاحية', 'دور', 'ادوار', 'موظف', 'منع', 'سماح', 'permissions', 'roles'],
        icon: WindowRegistry.permissions.icon,
        target: { kind: 'window', window: 'permissions' },
      },
    ],
  },
  {
    id: 'branches',
    title: 'الفروع والمخازن',
    icon: WindowRegistry.branches.icon,
    items: [
      {
        id: 'branches-center',
        label: 'الفروع والمخازن',
        description: 'إدارة فروع الشركة ومخازنها وصناديقها ونطاق العمل',
        keywords: ['فرع', 'فروع', 'مخزن', 'مخازن', 'فرع جديد', 'branch', 'branches'],
        icon: WindowRegistry.branches.icon,
        target: { kind: 'window', window: 'branches' },
      },
    ],
  },
  {
    id: 'shipping',
    title: 'الشحن والتوصيل',
    icon: WindowRegistry.shipping.icon,
    items: [
      {
        id: 'shipping-center',
        label: 'مركز الشحن والتسويات',
        description: 'شركات النقل والمندوبون وكشوف التسليم والتسوية والمرتجعات',
        keywords: ['شحن', 'توصيل', 'مندوب', 'كشف', 'تسوية', 'بوليصة', 'مرتجع', 'shipping', 'courier'],
        permission: 'can_see_shipping',
        icon: WindowRegistry.shipping.icon,
        target: { kind: 'window', window: 'shipping' },
      },
    ],
  },
  {
    id: 'human-resources',
    title: 'الموظفون والموارد البشرية',
    icon: WindowRegistry.employees.icon,
    items: [
      {
        id: 'employees',
        label: 'الموظفون',
        description: 'الدوام والرواتب والسلف والإجازات والتوظيف',
        keywords: ['موظفين', 'موظف', 'رواتب', 'دوام', 'HR', 'HRM', 'payroll', 'employees'],
        permission: 'hr.view',
        icon: WindowRegistry.employees.icon,
        target: { kind: 'window', window: 'employees' },
      },
    ],
  },
  {
    id: 'purchasing',
    title: 'المشتريات والموردين',
    icon: WindowRegistry.suppliers.icon,
    items: [
      {
        id: 'suppliers',
        label: 'الموردين',
        description: 'حسابات الموردين والمشتريات والدفعات',
        keywords: ['supplier', 'suppliers', 'مورد', 'المجهزين'],
        permission: 'can_manage_suppliers',
        icon: WindowRegistry.suppliers.icon,
        target: { kind: 'window', window: 'suppliers' },
      },
    ],
  },
]
