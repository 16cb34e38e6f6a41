import { z } from 'zod'

/** Every permission that this client knows. A key that a newer server grants is ignored. */
export const PERMISSIONS = [
  'can_see_orders',
  'can_see_orders_placed',
  'can_see_orders_packed',
  'can_see_orders_shipped',
  'can_see_orders_delivered',
  'can_see_orders_returned',
  'manage_orders',
  'manage_settings',
  'delete_orders',
  'return_orders',
  'pay_orders',
  'print_pos_invoice',
  'can_manage_inventory',
  'wholesale_warehouses',
  'inventory.audit.view',
  'inventory.audit.count',
  'inventory.audit.system',
  'inventory.audit.cost',
  'inventory.audit.investigate',
  'inventory.audit.review',
  'inventory.audit.approve',
  'inventory.audit.post',
  'inventory.audit.export',
  'edit_product',
  'edit_price',
  'edit_current_stock',
  'can_manage_suppliers',
  'manage_customers',
  'view_all_branches',
  'view_pos',
  'view_reports',
  'view_financial',
  'view_expenses',
  'view_accounts',
  'can_see_shipping',
  'can_manage_shipping',
  'manage_employees',
  'manage_permissions',
  'pricing.view',
  'pricing.manage',
  'pricing.approve',
  'manage_branches',
  'view_branch_reports',
  'manage_branch_staff',
  'run_branch_distribution',
  'allocate_branch_expenses',
  'merge_delivery_agents',
  'hr.view',
  'finance.view',
  'finance.create',
  'finance.approve',
  'finance.approve_large',
  'finance.reverse',
  'finance.print',
  'finance.loans',
  'finance.reconcile',
  'finance.ledger',
  'finance.settings',
  'hr.self',
  'hr.employees.create',
  'hr.employees.edit',
  'hr.employees.state',
  'hr.documents.view',
  'hr.attendance.view',
  'hr.attendance.record',
  'hr.attendance.approve',
  'hr.shifts.manage',
  'hr.payroll.view',
  'hr.payroll.prepare',
  'hr.payroll.review',
  'hr.payroll.approve',
  'hr.payroll.pay',
  'hr.advance.view',
  'hr.advance.create',
  'hr.advance.approve',
  'hr.advance.pay',
  'hr.commission.view',
  'hr.commission.manage',
  'hr.commission.pay',
  'hr.leave.manage',
  'hr.leave.approve',
  'hr.resources.manage',
  'hr.recruitment.manage',
  'hr.settings.manage',
  'hr.reports.view',
] as const
export type Permission = (typeof PERMISSIONS)[number]

const permissionSchema = z.string().transform((key, context): Permission => {
  if ((PERMISSIONS as readonly string[]).includes(key)) return key as Permission
  context.addIssue({ code: 'custom', message: `unknown permission ${key}` })
  return z.NEVER
})

const knownPermissions = z
  .array(z.unknown())
  .transform((keys) => keys.filter((key): key is Permission => permissionSchema.safeParse(key).success))

export const timeFormatSchema = z.enum(['12', '24'])
export type TimeFormat = z.infer<typeof timeFormatSchema>

export const sessionSchema = z.object({
  user: z.object({ id: z.int(), name: z.string(), username: z.string(), role: z.string().nullable() }),
  tenant: z.object({
    id: z.int().nullable(),
    slug: z.string(),
    name: z.string().nullable(),
    business_type: z.string(),
  }),
  branch: z.object({ id: z.int(), name: z.string() }).nullable(),
  branch_scope: z.enum(['branch', 'all', 'shared']).optional(),
  roles: z.array(z.string()),
  permissions: knownPermissions,
  session_max_age_seconds: z.int().min(0),
  hr_scope_revision: z.string().optional(),
  offline_pos_enabled: z.boolean().optional(),
  display_time_format: timeFormatSchema.optional(),
})
export type Session = z.infer<typeof sessionSchema>

/** The reply to a sign-in or a session check. */
export const sessionEnvelopeSchema = z
  .object({ ok: z.literal(true), session: sessionSchema })
  .transform((reply) => reply.session)
