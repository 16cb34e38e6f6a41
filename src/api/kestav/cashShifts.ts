import { z } from 'zod'
import { get } from './calls'
import { type FinanceFields, sendFinanceCommand } from './financeCommand'
import { itemsPage, unwrapSuccessData } from './schemas'

const cashShift = z.object({
  id: z.number(),
  name: z.string(),
  branch_id: z.number(),
  treasury_account_id: z.number(),
  account_name: z.string(),
  status: z.enum(['open', 'closed']),
  /** Sent back when closing. */
  version: z.number(),
  opened_by: z.string(),
  closed_by: z.string().nullable(),
  opened_at: z.string(),
  closed_at: z.string().nullable(),
  opening_actual: z.number(),
  opening_ledger: z.number(),
  opening_variance: z.number(),
  opening_reason: z.string(),
  // Known once the shift is closed.
  actual: z.number().nullable(),
  ledger: z.number().nullable(),
  expected: z.number().nullable(),
  variance: z.number().nullable(),
  reason: z.string(),
  /** What the cash box should hold now; a shift can't be closed without its token. */
  preview: z
    .object({
      ledger: z.number(),
      expected: z.number(),
      net_movement: z.number(),
      token: z.string(),
      movement_count: z.number(),
      fingerprint: z.string(),
    })
    .optional(),
  ledger_changed_since_close: z.boolean().optional(),
})
export type CashShift = z.infer<typeof cashShift>

const cashShiftPage = itemsPage(cashShift)
export type CashShiftPage = z.infer<typeof cashShiftPage>

export const cashShifts = {
  /** An empty status means all. */
  list: (page: number, status: CashShift['status'] | '', pageSize: number) =>
    get('/api/finance/cash-shifts', unwrapSuccessData(cashShiftPage), { page, status, page_size: pageSize }),

  details: (id: number) => get(`/api/finance/cash-shifts/${id}`, unwrapSuccessData(cashShift)),

  command: (operation: 'cash_shift.open' | 'cash_shift.close', body: FinanceFields, key: string) =>
    sendFinanceCommand(operation, body, key, cashShift),
}
