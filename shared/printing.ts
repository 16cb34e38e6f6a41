import { z } from 'zod'

const id = z.int().min(1)
const date = z.string().regex(/^\d{4}-\d{2}-\d{2}$/)

const FINANCE_REPORTS = [
  'trial-balance',
  'profit-loss',
  'balance-sheet',
  'cash-flow',
  'customer-aging',
  'supplier-aging',
  'instalments',
  'employee-advances',
  'reconciliation-differences',
] as const

/** A server page that the user prints from. */
export const printRequestSchema = z.discriminatedUnion('kind', [
  z.strictObject({
    kind: z.literal('stock_document'),
    ledger: z.enum(['branch', 'warehouse']),
    document: z.enum(['transfers', 'writeoffs']),
    id,
  }),
  z.strictObject({
    kind: z.literal('inventory_activity'),
    q: z.string().max(150).optional(),
    branch_id: id.optional(),
    product_id: id.optional(),
    direction: z.enum(['in', 'out']).optional(),
    from: date.optional(),
    to: date.optional(),
  }),
  z.strictObject({
    kind: z.literal('finance_report'),
    report: z.enum(FINANCE_REPORTS),
    date_from: date.optional(),
    date_to: date.optional(),
  }),
  z.strictObject({ kind: z.literal('finance_voucher'), id }),
  z.strictObject({ kind: z.literal('finance_loan'), id }),
  z.strictObject({ kind: z.literal('finance_cash_shift'), id }),
  z.strictObject({ kind: z.literal('financial_control_snapshot'), id }),
  z.strictObject({ kind: z.literal('financial_control_comparison'), start: id, end: id }),
  z.strictObject({ kind: z.literal('orders'), ids: z.array(id).min(1).max(500) }),
  z.strictObject({ kind: z.literal('purchase'), id }),
  z.strictObject({ kind: z.literal('supplier'), id }),
  z.strictObject({ kind: z.literal('customer_statement'), id }),
  z.strictObject({ kind: z.literal('customer_transactions'), id }),
  z.strictObject({ kind: z.literal('shipping_receipt'), id }),
  z.strictObject({ kind: z.literal('customer_history'), id, date_from: date.optional(), date_to: date.optional() }),
])
export type PrintRequest = z.infer<typeof printRequestSchema>
