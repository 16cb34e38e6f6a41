import { z } from 'zod'
import type { FormFile } from '../../../shared/ipc'
import { submitApiForm } from '../request'
import { get, post } from './calls'
import { nullableNumber, successEnvelope, successRows } from './schemas'

const pricingRule = z.object({
  id: z.int(),
  /** What the rule covers. */
  scope: z.enum(['default', 'category', 'brand', 'product']),
  /** The name of the category or brand, or the product's id; empty for all products. */
  scope_value: z.string(),
  target_margin_pct: z.number(),
  /** Below it a price is not safe. */
  minimum_margin_pct: z.number(),
  /** Dinars a piece. */
  extra_cost: z.number(),
  rounding_step: z.number(),
  /** The automatic run may change prices… */
  automatic: z.boolean(),
  /** …by so much… */
  max_auto_change_pct: z.number(),
  /** …and has to ask first. */
  approval_required: z.boolean(),
  active: z.boolean(),
})
export type PricingRule = z.infer<typeof pricingRule>
export type PricingRuleFields = Omit<PricingRule, 'id'> & { id?: number }

export const PRICING_RULE_DEFAULTS: PricingRuleFields = {
  scope: 'default',
  scope_value: '',
  target_margin_pct: 20,
  minimum_margin_pct: 8,
  extra_cost: 0,
  rounding_step: 1_000,
  automatic: false,
  max_auto_change_pct: 10,
  approval_required: true,
  active: true,
}

const priceBatchRow = z.object({
  id: z.int(),
  /** null when nothing fits the row. */
  product_id: z.int().nullable(),
  name: z.string(),
  /** The row's reference in its source. */
  ref: z.string(),
  old_price: nullableNumber,
  new_price: nullableNumber,
  cost_basis: nullableNumber,
  minimum_price: nullableNumber,
  verdict: z.enum(['up', 'down', 'same', 'below_minimum', 'unmatched', 'invalid']),
  note: z.string(),
  applied: z.boolean(),
})
export type PriceBatchRow = z.infer<typeof priceBatchRow>

const priceBatch = z.object({
  id: z.int(),
  label: z.string(),
  source: z.string(),
  status: z.enum(['draft', 'applied', 'rejected']),
  /** Verdict → rows. */
  counts: z.record(z.string(), z.number()),
  net_change_per_unit: z.number(),
  rows: z.array(priceBatchRow),
})
export type PriceBatch = z.infer<typeof priceBatch>
const batchReply = successEnvelope({ batch: priceBatch })

const promotion = z.object({
  id: z.int(),
  product_id: z.int(),
  product_name: z.string().default(''),
  promo_price: z.number(),
  regular_price: nullableNumber,
  starts_at: z.string(),
  ends_at: z.string(),
  status: z.enum(['scheduled', 'running', 'ended', 'cancelled', 'conflict']),
  note: z.string(),
})
export type Promotion = z.infer<typeof promotion>

const priceChange = z.object({
  id: z.int(),
  product_id: z.int(),
  product_name: z.string().default(''),
  old_price: z.number(),
  new_price: z.number(),
  source: z.string(),
  reason: z.string(),
  at: z.string(),
})

/** The times are UTC, as YYYY-MM-DDTHH:MM:SS without a zone letter. */
export type PromotionRequest = { product_id: number; promo_price: number; starts_at: string; ends_at: string }

const BASE = '/api/v1/desktop/pricing'
const XLSX_TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'

const count = z.number()

export const pricing = {
  rules: () => get(`${BASE}/rules`, successRows(pricingRule)),

  saveRule: (id: number | null | undefined, fields: PricingRuleFields) =>
    post(id ? `${BASE}/rules/${id}` : `${BASE}/rules`, successEnvelope({ rule: pricingRule }), fields),

  fromRules: () => post(`${BASE}/batches/from-rules`, batchReply, {}, { timeoutMs: 60_000 }),

  /** A supplier's price list: a spreadsheet by its name, else CSV. */
  fromFile: ({ name, data }: Pick<FormFile, 'name' | 'data'>, supplier: string) =>
    submitApiForm(
      {
        path: `${BASE}/batches/from-file`,
        fields: [['supplier', supplier]],
        file: { field: 'file', name, data, type: /\.xlsx$/i.test(name) ? XLSX_TYPE : 'text/csv' },
        timeoutMs: 60_000,
      },
      batchReply,
    ),

  approve: (batchId: number) =>
    post(
      `${BASE}/batches/${batchId}/approve`,
      // `stale`: the price has changed since the batch was made.
      successEnvelope({ result: z.object({ applied: count, stale: count, skipped: count }) }),
      {},
      { timeoutMs: 60_000 },
    ),

  reject: (batchId: number) => post(`${BASE}/batches/${batchId}/reject`, successEnvelope({}), {}),

  runAutomatic: () =>
    post(
      `${BASE}/automatic/run`,
      successEnvelope({ result: z.object({ applied: count, needs_approval: count }) }),
      {},
      { timeoutMs: 60_000 },
    ),

  promotions: () => get(`${BASE}/promotions`, successRows(promotion)),

  createPromotion: (request: PromotionRequest) =>
    post(`${BASE}/promotions`, successEnvelope({ id: z.int(), status: z.string() }), request),

  cancelPromotion: (id: number) => post(`${BASE}/promotions/${id}/cancel`, successEnvelope({ status: z.string() }), {}),

  history: () => get(`${BASE}/history`, successRows(priceChange)),
}
