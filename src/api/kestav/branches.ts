import { z } from 'zod'
import { ask, get, post } from './calls'
import { okEnvelope, okRows } from './schemas'

const branchStats = z.object({
  sales_total: z.number(),
  orders: z.int(),
  open_orders: z.int(),
  stock_value: z.number(),
  in_transit_value: z.number().default(0),
  cash: z.number().nullable(),
  last_activity: z.string(),
})
export type BranchStats = z.infer<typeof branchStats>

const branchRecord = z.object({
  id: z.int(),
  code: z.string(),
  name: z.string(),
  address: z.string(),
  phone: z.string(),
  is_active: z.boolean(),
  is_default: z.boolean(),
  created_at: z.string(),
  short_name: z.string(),
  /** An id of the meta's `types`. */
  branch_type: z.string(),
  branch_type_label: z.string(),
  governorate: z.string(),
  city: z.string(),
  email: z.string(),
  manager_name: z.string(),
  opened_on: z.string(),
  archived_at: z.string(),
  archive_reason: z.string(),
  stats: branchStats.nullable(),
})
export type BranchRecord = z.infer<typeof branchRecord>

const multiBranchState = z.object({ enabled: z.boolean(), explicit: z.boolean(), active_branches: z.int() })

const transferPolicy = z.object({ approval_required: z.boolean() })

const branchesMeta = okEnvelope({
  multi_branch: multiBranchState,
  primary_branch_id: z.int().nullable(),
  can_manage: z.boolean(),
  can_report: z.boolean().default(false),
  types: z.array(z.object({ id: z.string(), label: z.string() })),
  /** Null while the user works in all branches. */
  current_branch_id: z.int().nullable(),
  transfer_policy: transferPolicy.default({ approval_required: false }),
  scope: z.object({
    can_switch: z.boolean(),
    view_all: z.boolean(),
    shared: z.boolean().default(false),
    branches: z.array(z.object({ id: z.int(), name: z.string(), code: z.string(), is_default: z.boolean() })),
  }),
})
export type BranchesMeta = z.infer<typeof branchesMeta>

const branchList = okEnvelope({
  rows: z.array(branchRecord),
  multi_branch: multiBranchState,
  pending_transfers: z.object({ stock: z.int(), cash: z.int(), cash_amount: z.number() }).optional(),
})

/** With what still keeps the branch from being archived. */
const branchDetail = okEnvelope({ branch: branchRecord, blockers: z.array(z.string()) })

const branchPerson = z.object({
  id: z.int(),
  name: z.string(),
  role: z.string().nullish(),
  home_branch_id: z.int().nullable(),
  home_branch: z.string(),
  /** Further branches in which the person works. */
  extras: z.array(z.object({ branch_id: z.int(), name: z.string() })),
})

/** Keeps the fields with which it was made, such as `product_id` and `quantity`. */
const distributionItem = z.looseObject({
  type: z.enum(['stock', 'cash', 'staff']),
  state: z.string(),
  error: z.string().nullish(),
  ref: z.string().nullish(),
})

const distributionSession = z.object({
  id: z.int(),
  number: z.string(),
  title: z.string(),
  status: z.enum(['draft', 'ready', 'executing', 'completed', 'failed', 'cancelled']),
  created_at: z.string(),
  finished_at: z.string(),
  done: z.int(),
  failed: z.int(),
  total: z.int(),
  backup_path: z.string().default(''),
  items: z.array(distributionItem),
})
export type DistributionSession = z.infer<typeof distributionSession>

const distributionPreview = z.object({
  items: z.array(distributionItem.extend({ index: z.int(), verdict: z.string(), reason: z.string() })),
  summary: z.object({
    stock_units: z.number(),
    stock_value: z.number(),
    cash: z.number(),
    staff: z.number(),
    blocked: z.number(),
    items: z.number(),
  }),
  can_execute: z.boolean(),
})
export type DistributionPreview = z.infer<typeof distributionPreview>

const distributionList = okEnvelope({
  eligibility: z.object({ eligible: z.boolean(), reasons: z.array(z.string()) }),
  rows: z.array(distributionSession),
})

/** An expense without one belongs to a single branch. */
const expenseAssignment = z.object({
  kind: z.enum(['central', 'shared']),
  rule: z.string().nullable(),
  lines: z.array(z.object({ branch_id: z.int(), amount: z.number() })),
})

const branchStockAvailability = okEnvelope({
  rows: z.array(
    z.object({ id: z.int(), name: z.string(), code: z.string(), quantity: z.number(), is_current: z.boolean() }),
  ),
  total: z.number(),
})

const expenseSplitPreview = okEnvelope({
  amount: z.number(),
  lines: z.array(
    z.object({ branch_id: z.int(), branch: z.string(), weight: z.number().nullable(), amount: z.number() }),
  ),
})

const expenseAllocationReport = okEnvelope({
  from: z.string(),
  to: z.string(),
  branches: z.array(z.object({ branch_id: z.int(), branch: z.string(), amount: z.number() })),
  central: z.number(),
  unassigned: z.number(),
  company_total: z.number(),
})

const branchReportRow = z.object({
  branch_id: z.int(),
  branch: z.string(),
  code: z.string(),
  sales: z.number(),
  orders: z.number(),
  average_invoice: z.number(),
  canceled: z.number(),
  returned: z.number(),
  returns_value: z.number(),
  expenses: z.number(),
  stock_value: z.number(),
  in_transit_value: z.number(),
  cash: z.number().nullable(),
})
export type BranchReportRow = z.infer<typeof branchReportRow>

const branchPerformanceReport = okEnvelope({
  from: z.string(),
  to: z.string(),
  branches: z.array(branchReportRow),
  totals: z.record(z.string(), z.number().nullable()),
  central_expenses: z.number(),
  unassigned_expenses: z.number(),
  notes: z.array(z.string()),
})

export type BranchFields = {
  code: string
  name: string
  branch_type: string
  governorate: string
  city: string
  address: string
  phone: string
  email: string
  manager_name: string
  /** YYYY-MM-DD, or empty. */
  opened_on: string
}

export type DistributionItemInput =
  | {
      type: 'stock'
      product_id: number
      variant_color: string | null
      quantity: number
      from_branch_id: number
      to_branch_id: number
    }
  | { type: 'cash'; from_account_id: number; to_account_id: number; amount: number }
  | { type: 'staff'; employee_id: number; branch_id: number; mode: 'extra' | 'move' }

export type ExpenseSplitRule = 'fixed' | 'sales' | 'employees' | 'area' | 'manual'
type ExpenseSplitRequest = {
  amount: number
  rule: ExpenseSplitRule
  branch_ids: number[]
  /** Branch id → a number above 0. */
  weights: Record<string, number>
  from: string
  to: string
}
type ExpenseAllocationRequest = {
  kind: 'branch' | 'central' | 'shared'
  /** With `branch_ids`, only of a shared expense. */
  rule?: ExpenseSplitRule
  branch_ids?: number[]
  weights: Record<string, number>
  from: string
  to: string
}

const BASE = '/api/v1/desktop/branches'
const changedBranch = okEnvelope({ branch: branchRecord })
const people = okRows(branchPerson)

export const branches = {
  meta: () => get(`${BASE}/meta`, branchesMeta),

  list: (archived: boolean) => get(BASE, branchList, { archived: archived ? '1' : '0' }),

  detail: (id: number) => get(`${BASE}/${id}`, branchDetail),

  create: (fields: BranchFields) => post(BASE, changedBranch, fields),

  /** `is_default` only when this makes the branch the default one. */
  update: (id: number, fields: BranchFields & { is_default?: true }) =>
    post(`${BASE}/${id}/update`, changedBranch, fields),

  archive: (id: number, { restore }: { restore: boolean }) => post(`${BASE}/${id}/archive`, changedBranch, { restore }),

  setFeature: (enabled: boolean) =>
    post(`${BASE}/feature`, okEnvelope({ multi_branch: multiBranchState }), { enabled }),

  setTransferPolicy: (approvalRequired: boolean) =>
    post(`${BASE}/transfer-policy`, okEnvelope({ transfer_policy: transferPolicy }), {
      approval_required: approvalRequired,
    }),

  availability: (productId: number) =>
    get(`${BASE}/availability`, branchStockAvailability, { product_id: String(productId) }),

  /** By expense id. */
  expenseAssignments: (from: string, to: string) =>
    get(`${BASE}/expense-allocation/assignments`, okEnvelope({ rows: z.record(z.string(), expenseAssignment) }), {
      from,
      to,
    }),

  previewExpenseSplit: (request: ExpenseSplitRequest) =>
    ask(`${BASE}/expense-allocation/preview`, expenseSplitPreview, request),

  allocateExpense: (expenseId: number, request: ExpenseAllocationRequest) =>
    post(
      `${BASE}/expense-allocation/${expenseId}`,
      z.looseObject({ ok: z.literal(true), expense_id: z.int(), kind: z.string() }),
      request,
    ),

  expenseReport: (from: string, to: string) =>
    get(`${BASE}/expense-allocation/report`, expenseAllocationReport, { from, to }),

  distributionList: () => get(`${BASE}/distribution`, distributionList),

  distributionCreate: (title: string, items: DistributionItemInput[]) =>
    post(`${BASE}/distribution`, okEnvelope({ session: distributionSession }), { title, items }),

  distributionDetail: (id: number) =>
    get(`${BASE}/distribution/${id}`, okEnvelope({ session: distributionSession, preview: distributionPreview })),

  distributionAct: (id: number, action: 'approve' | 'execute' | 'cancel') =>
    post(
      `${BASE}/distribution/${id}/${action}`,
      okEnvelope({ session: distributionSession }),
      {},
      { timeoutMs: 60_000 },
    ),

  report: (from: string, to: string) => get(`${BASE}/report`, branchPerformanceReport, { from, to }),

  people: () => get(`${BASE}/people`, people),

  assignPerson: (employeeId: number, assignment: { branch_id: number; mode: 'extra' | 'move' }) =>
    post(`${BASE}/people/${employeeId}/assign`, people.loose(), assignment),

  unassignPerson: (employeeId: number, branchId: number) =>
    post(`${BASE}/people/${employeeId}/unassign`, people, { branch_id: branchId }),

  /** Every cached reply belongs to the old scope afterwards. */
  switchScope: (scope: { view_all: true } | { branch_id: number }) =>
    post(`${BASE}/switch`, z.looseObject({ ok: z.literal(true) }), scope),
}
