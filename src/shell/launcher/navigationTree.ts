import type { Permission } from '../../../shared/session'
import { WindowRegistry } from '../../navigation/windowRegistry'
import type { WindowId } from '../../state/windows'
import type { Icon } from '../../ui/icon'

export type NavigationItem = {
  /** Also names the page among the stored favourites and recent pages. */
  id: string
  label: string
  description?: string
  icon: Icon
  /** Searched, never shown. */
  keywords: string[]
  /** The window's own unless given. */
  permission?: Permission
  target: { kind: 'window'; window: WindowId } | { kind: 'run'; run: () => void }
}
type NavigationSection = { id: string; title: string; icon: Icon; items: NavigationItem[] }

const page = (window: WindowId, item: Omit<NavigationItem, 'icon' | 'target'>): NavigationItem => ({
  ...item,
  icon: WindowRegistry[window].icon,
  target: { kind: 'window', window },
})

export const NavigationTree: NavigationSection[] = [
  {
    id: 'finance',
    title: 'الحسابات والمالية',
    icon: WindowRegistry.finance.icon,
    items: [
      page('customers', {
        id: 'customers',
        label: 'العملاء',
        description: 'ملفات العملاء والديون والفواتير والأقساط وكشوف الحساب',
        keywords: ['زبائن', 'زبون', 'عميل', 'ديون', 'أقساط', 'customer', 'customers'],
      }),
      page('finance', {
        id: 'finance',
        label: 'الحسابات',
        description: 'القبض والصرف والقروض والسلف والصناديق',
        keywords: ['قبض', 'صرف', 'قرض', 'سلف', 'صندوق', 'finance'],
      }),
      page('expenses', {
        id: 'expenses',
        label: 'المصاريف',
        description: 'مصاريف الشركة اليومية والمتكررة والمجدولة',
        keywords: ['مصروف', 'مصاريف', 'نفقات', 'ايجار', 'رواتب', 'كهرباء', 'expenses', 'expense'],
      }),
    ],
  },
  {
    id: 'pricing',
    title: 'التسعير',
    icon: WindowRegistry.pricing.icon,
    items: [
      page('pricing', {
        id: 'pricing-center',
        label: 'التسعير',
        description: 'قواعد هامش الربح، تحديث الأسعار جماعياً بالموافقة، والعروض بتاريخ',
        keywords: ['تسعير', 'اسعار', 'سعر', 'هامش', 'ربح', 'عرض', 'تخفيض', 'خصم', 'pricing'],
      }),
    ],
  },
  {
    id: 'store-analytics',
    title: 'تحليلات المتجر',
    icon: WindowRegistry.storeAnalytics.icon,
    items: [
      page('storeAnalytics', {
        id: 'store-analytics-center',
        label: 'تحليلات المتجر الإلكتروني',
        description: 'الزيارات والبحث بلا نتائج، مسار الشراء، المبيعات الفعلية، أثر التوصيات، وسرعة المتجر',
        keywords: ['تحليلات', 'احصائيات', 'متجر', 'زيارات', 'بحث', 'تحويل', 'توصيات', 'سرعة', 'analytics'],
      }),
      page('productLinks', {
        id: 'store-product-links',
        label: 'توصيات المتجر',
        description: 'تأكيد الملحقات المتوافقة، الترقيات، الباقات، ومعاينة ما يراه الزبون في صفحة المنتج',
        keywords: ['توصيات', 'ملحقات', 'متوافق', 'باقة', 'باقات', 'ترقية', 'حامل', 'recommendations', 'bundle'],
      }),
    ],
  },
  {
    id: 'catalog',
    title: 'الكتالوج',
    icon: WindowRegistry.catalog.icon,
    items: [
      page('catalog', {
        id: 'catalog-center',
        label: 'الكتالوج الرئيسي',
        description: 'موديلات ومواصفات وصور للمتجر، إضافة ذكية واستيراد قوائم الموردين',
        keywords: ['كتالوج', 'موديل', 'باركود', 'استيراد', 'مواصفات', 'صور', 'مورد', 'catalog'],
      }),
    ],
  },
  {
    id: 'permissions',
    title: 'الصلاحيات',
    icon: WindowRegistry.permissions.icon,
    items: [
      page('permissions', {
        id: 'permissions-center',
        label: 'الصلاحيات والأدوار',
        description: 'صلاحيات كل موظف وأدواره واستثناءاته الفردية',
        keywords: ['صلاحيات', 'صلاحية', 'دور', 'ادوار', 'موظف', 'منع', 'سماح', 'permissions', 'roles'],
      }),
    ],
  },
  {
    id: 'branches',
    title: 'الفروع والمخازن',
    icon: WindowRegistry.branches.icon,
    items: [
      page('branches', {
        id: 'branches-center',
        label: 'الفروع والمخازن',
        description: 'إدارة فروع الشركة ومخازنها وصناديقها ونطاق العمل',
        keywords: ['فرع', 'فروع', 'مخزن', 'مخازن', 'فرع جديد', 'branch', 'branches'],
      }),
    ],
  },
  {
    id: 'shipping',
    title: 'الشحن والتوصيل',
    icon: WindowRegistry.shipping.icon,
    items: [
      page('shipping', {
        id: 'shipping-center',
        label: 'مركز الشحن والتسويات',
        description: 'شركات النقل والمندوبون وكشوف التسليم والتسوية والمرتجعات',
        keywords: ['شحن', 'توصيل', 'مندوب', 'كشف', 'تسوية', 'بوليصة', 'مرتجع', 'shipping', 'courier'],
      }),
    ],
  },
  {
    id: 'human-resources',
    title: 'الموظفون والموارد البشرية',
    icon: WindowRegistry.employees.icon,
    items: [
      page('employees', {
        id: 'employees',
        label: 'الموظفون',
        description: 'الدوام والرواتب والسلف والإجازات والتوظيف',
        keywords: ['موظفين', 'موظف', 'رواتب', 'دوام', 'HR', 'HRM', 'payroll', 'employees'],
      }),
    ],
  },
  {
    id: 'purchasing',
    title: 'المشتريات والموردين',
    icon: WindowRegistry.suppliers.icon,
    items: [
      page('suppliers', {
        id: 'suppliers',
        label: 'الموردين',
        description: 'حسابات الموردين والمشتريات والدفعات',
        keywords: ['supplier', 'suppliers', 'مورد', 'المجهزين'],
      }),
    ],
  },
]
