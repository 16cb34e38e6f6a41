import { z } from 'zod'
import { get, post } from './calls'
import { okEnvelope } from './schemas'

const CASH_TRANSFER_STATUSES = ['pending', 'approved', 'posting', 'completed', 'rejected', 'cancelled'] as const
export type CashTransferStatus = (typeof CASH_TRANSFER_STATUSES)[number]

const cashTransferEvent = z.object({
  /** "create", "approve", "receive", "reject", "cancel" or "reconcile" (settled by the server itself). */
  action: z.string(),
  name: z.string().optional(),
  at: z.string(),
  status: z.string().optional(),
  reason: z.string().optional(),
})

const branchCashTransfer = z.object({
  id: z.int(),
  number: z.string(),
  status: z.enum(CASH_TRANSFER_STATUSES),
  status_label: z.string(),
  amount: z.number(),
  currency: z.string(),
  from_account: z.string(),
  to_account: z.string(),
  from_branch: z.string(),
  to_branch: z.string(),
  from_branch_id: z.int(),
  to_branch_id: z.int(),
  transfer_date: z.string(),
  reference: z.string(),
  reason: z.string(),
  notes: z.string(),
  requested_by: z.string(),
  approved_by: z.string(),
  received_by: z.string(),
  closed_reason: z.string(),
  created_at: z.string(),
  completed_at: z.string(),
  posted: z.boolean(),
  events: z.array(cashTransferEvent),
  can_approve: z.boolean().optional(),
  can_receive: z.boolean().optional(),
  can_reject: z.boolean().optional(),
  can_cancel: z.boolean().optional(),
})
export type BranchCashTransfer = z.infer<typeof branchCashTransfer>

const pendingCash = z.object({ count: z.int(), amount: z.number() })

const branchCashMeta = okEnvelope({
  accounts: z.array(
    z.object({
      id: z.int(),
      name: z.string(),
      type: z.string(),
      branch_id: z.int(),
      branch_name: z.string(),
      can_send_from: z.boolean(),
      /** Null: not for this user to see. */
      balance: z.number().nullable(),
    }),
  ),
  can_execute_now: z.boolean(),
  pending: pendingCash,
})
export type BranchCashMeta = z.infer<typeof branchCashMeta>
export type BranchCashAccount = BranchCashMeta['accounts'][number]

export type BranchCashRequest = {
  from_account_id: number
  to_account_id: number
  amount: number
  reason: string
  reference: string
  /** Made once, when the dialog opens. */
  operation_id: string
  /** Only when the money is to move at once. */
  execute_now?: true
}
export type BranchCashAction = 'approve' | 'receive' | 'reject' | 'cancel'

const BASE = '/api/v1/desktop/branch-cash'
const changedTransfer = okEnvelope({ transfer: branchCashTransfer })

export const branchCash = {
  meta: () => get(`${BASE}/meta`, branchCashMeta),

  /** "open" stands for every transfer that is still under way. */
  list: (status: 'open' | 'completed' | 'rejected' | 'cancelled', search: string) =>
    get(BASE, okEnvelope({ rows: z.array(branchCashTransfer), pending: pendingCash }), {
      status,
      search: search.trim(),
    }),

  create: (request: BranchCashRequest) => post(BASE, changedTransfer, request, { timeoutMs: 30_000 }),

  act: (id: number, action: BranchCashAction, reason = '') =>
    post(`${BASE}/${id}/${action}`, changedTransfer, { reason }, { timeoutMs: 30_000 }),
}
