/*
 * Holds the table from which roles are edited: an ordered list of groups, each pairing permissions
 * with the Arabic label shown for them. It is plain data without functions. The shared Permission
 * type is imported as a type only, so it checks the keys while compiling and leaves nothing behind
 * at run time. Sensitivity has no field of its own but travels inside the label as a closing "!",
 * so rewording a label can change how its permission is treated. The order of groups and labels is
 * the order in which they are written here.
 */
import type { Permission } from '../../../shared/session'

/**
 * The labels are Partial because a group covers only some permissions. The compiler therefore
 * refuses a key that is not a Permission, but it notices neither a permission that no group lists
 * nor one that two groups list. Whoever adds a permission to the shared type has to add its label
 * here by hand, in exactly one group.
 */
interface PermissionGroup {
  /**
   * Names the group, not a permission, and has to differ from the other groups' keys. It can't be
   * worked out from a permission's prefix: 'inventory.audit.view' belongs to 'audit' rather than
   * 'inventory', 'hr.payroll.view' to 'payroll' rather than 'hr', and 'view_expenses' to
   * 'finance'.
   */
  key: string
  /**
   * Heading of the group, without the "!" mark. Sensitivity belongs to single permissions, since
   * one group mixes both kinds: in 'orders', 'pay_orders' carries the mark and 'return_orders'
   * does not.
   */
  title: string
  /** Label of each permission; one that ends in "!" is sensitive. */
  labels: Partial<Record<Permission, string>>
}

/** Every permission once, in the groups in which roles are edited. */
export const PERMISSION_CATALOGUE: readonly PermissionGroup[] = [
  {
    key: 'orders',
    title: 'الطلبات',
    labels: {
      can_see_orders: 'عرض الطلبات',
      can_see_orders_placed: 'عرض الطلبات الجديدة',
      can_see_orders_packed: 'عرض الطلبات المعبأة',
      can_see_orders_shipped: 'عرض الطلبات قيد الشحن',
      can_see_orders_delivered: 'عرض الطلبات الموصلة',
      can_see_orders_returned: 'عرض الطلبات الراجعة',
      manage_orders: 'تعديل الطلبات وحالاتها',
      return_orders: 'إرجاع الطلبات',
      pay_orders: 'تسديد الطلبات!',
      delete_orders: 'إلغاء الطلبات!',
    },
  },
  {
    key: 'pos',
    title: 'نقطة البيع والعملاء',
    labels: {
      view_pos: 'البيع من نقطة البيع',
      print_pos_invoice: 'طباعة الفواتير',
      manage_customers: 'إدارة العملاء وديونهم',
    },
  },
  {
    key: 'inventory',
    title: 'المنتجات والمخزون',
    labels: {
      can_manage_inventory: 'عرض المنتجات والمخزون',
      edit_product: 'تعديل المنتجات',
      edit_price: 'تعديل الأسعار!',
      edit_current_stock: 'تعديل الكميات!',
      wholesale_warehouses: 'مخازن الجملة',
      can_manage_suppliers: 'الموردون والمشتريات',
    },
  },
  {
    key: 'audit',
    title: 'الجرد',
    labels: {
      'inventory.audit.view': 'عرض جلسات الجرد',
      'inventory.audit.count': 'العد',
      'inventory.audit.system': 'رؤية كمية النظام أثناء العد',
      'inventory.audit.cost': 'رؤية الكلفة',
      'inventory.audit.investigate': 'التحقيق في الفروقات',
      'inventory.audit.review': 'مراجعة الجرد',
      'inventory.audit.approve': 'اعتماد الجرد!',
      'inventory.audit.post': 'ترحيل الجرد!',
      'inventory.audit.export': 'تصدير تقارير الجرد',
    },
  },
  {
    key: 'pricing',
    title: 'التسعير',
    labels: {
      'pricing.view': 'عرض قواعد التسعير',
      'pricing.manage': 'إدارة قواعد التسعير',
      'pricing.approve': 'اعتماد تغييرات الأسعار!',
    },
  },
  {
    key: 'shipping',
    title: 'الشحن',
    labels: {
      can_see_shipping: 'عرض مركز الشحن',
      can_manage_shipping: 'إدارة الشحن والكشوفات',
      merge_delivery_agents: 'دمج المندوبين المكررين!',
    },
  },
  {
    key: 'finance',
    title: 'الحسابات',
    labels: {
      'finance.view': 'عرض الحسابات',
      'finance.create': 'إنشاء السندات',
      'finance.approve': 'اعتماد السندات وترحيلها!',
      'finance.approve_large': 'اعتماد المبالغ الكبيرة!',
      'finance.reverse': 'عكس السندات!',
      'finance.print': 'طباعة وتصدير المستندات المالية',
      'finance.loans': 'القروض والسلف',
      'finance.reconcile': 'المطابقة والرقابة المالية',
      'finance.ledger': 'القيود والتقارير المحاسبية',
      'finance.settings': 'إعدادات الحسابات وإقفال الفترات!',
      view_expenses: 'المصاريف',
      view_accounts: 'عرض أرصدة الحسابات',
      view_financial: 'عرض الأرباح والأرقام المالية!',
      view_reports: 'التقارير',
    },
  },
  {
    key: 'branches',
    title: 'الفروع',
    labels: {
      view_all_branches: 'العمل في كل الفروع',
      manage_branches: 'إدارة الفروع!',
      view_branch_reports: 'مقارنة الفروع',
      manage_branch_staff: 'موظفو الفروع',
      run_branch_distribution: 'جلسات التوزيع',
      allocate_branch_expenses: 'توزيع المصاريف على الفروع',
    },
  },
  {
    key: 'hr',
    title: 'الموارد البشرية',
    labels: {
      'hr.view': 'عرض الموارد البشرية',
      'hr.self': 'الخدمة الذاتية للموظف',
      'hr.employees.create': 'إضافة الموظفين',
      'hr.employees.edit': 'تعديل ملفات الموظفين',
      'hr.employees.state': 'إيقاف وتفعيل الموظفين!',
      'hr.documents.view': 'عرض وثائق الموظفين',
      'hr.attendance.view': 'عرض الدوام',
      'hr.attendance.record': 'تسجيل الدوام',
      'hr.attendance.approve': 'اعتماد تصحيحات الدوام',
      'hr.shifts.manage': 'إدارة الورديات',
      'hr.leave.manage': 'إدارة الإجازات',
      'hr.leave.approve': 'اعتماد الإجازات',
      'hr.resources.manage': 'العهد والوثائق والبيانات الخاصة!',
      'hr.recruitment.manage': 'التوظيف',
      'hr.settings.manage': 'إعدادات الموارد البشرية',
      'hr.reports.view': 'تقارير الموارد البشرية',
    },
  },
  {
    key: 'payroll',
    title: 'الرواتب والسلف والعمولات',
    labels: {
      'hr.payroll.view': 'عرض الرواتب!',
      'hr.payroll.prepare': 'إعداد الرواتب!',
      'hr.payroll.review': 'مراجعة الرواتب',
      'hr.payroll.approve': 'اعتماد الرواتب!',
      'hr.payroll.pay': 'صرف الرواتب!',
      'hr.advance.view': 'عرض السلف',
      'hr.advance.create': 'طلب السلف',
      'hr.advance.approve': 'اعتماد السلف!',
      'hr.advance.pay': 'صرف السلف!',
      'hr.commission.view': 'عرض العمولات',
      'hr.commission.manage': 'إدارة العمولات',
      'hr.commission.pay': 'صرف العمولات!',
    },
  },
  {
    key: 'company',
    title: 'إدارة الشركة',
    labels: {
      manage_settings: 'إعدادات الشركة!',
      manage_employees: 'حسابات الموظفين!',
      manage_permissions: 'الصلاحيات والأدوار!',
    },
  },
]
