import { z } from 'zod'

export const REPORT_SECTIONS = [
  'sales',
  'profit',
  'expenses',
  'cash',
  'customers',
  'purchases',
  'inventory',
  'invoices',
  'employees',
  'cashflow',
  'equity',
] as const
export type ReportSection = (typeof REPORT_SECTIONS)[number]

const HR_REPORTS = [
  'hr_employees',
  'hr_attendance',
  'hr_payroll',
  'hr_advances',
  'hr_commissions',
  'hr_leave',
  'hr_resources',
  'hr_settlement',
  'hr_statement',
] as const

const id = z.int().min(1).optional()
const date = z
  .string()
  .regex(/^\d{4}-\d{2}-\d{2}$/)
  .optional()
const viewKey = z
  .string()
  .regex(/^[a-z_]{1,20}$/)
  .optional()

export const reportQuerySchema = z.strictObject({
  period: z.enum(['today', 'yesterday', 'this_week', 'this_month', 'last_month', 'this_year', 'custom']),
  date_from: date,
  date_to: date,
  branch_id: id,
  employee_id: id,
  audit_id: id,
  tab: viewKey,
  state: viewKey,
  by: viewKey,
  sort: viewKey,
  grain: viewKey,
  month: z
    .string()
    .regex(/^\d{4}-\d{2}$/)
    .optional(),
  date,
  person_id: id,
  department_id: id,
  status: viewKey,
  search: z.string().max(80).optional(),
})
export type ReportQuery = z.infer<typeof reportQuerySchema>

export const reportExportSchema = z.strictObject({
  section: z.enum([...REPORT_SECTIONS, ...HR_REPORTS, 'inventory_audit']),
  format: z.enum(['print', 'pdf', 'xlsx']),
  title: z.string().min(1).max(80),
  query: reportQuerySchema,
})
export type ReportExportRequest = z.infer<typeof reportExportSchema>
export type ReportExportResult = { saved: false } | { saved: true; path: string }
