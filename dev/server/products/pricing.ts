import { z } from 'zod'
import { type Company, partOf } from '../company/company'
import { groupBy, sum } from '../company/lists'
import { priceChangesOf, setPrice } from '../company/prices'
import type { Product } from '../company/records'
import { Table } from '../company/tables'
import { timestamp } from '../company/time'
import type { Call } from '../http/call'
import { amount, flag, id, number, text } from '../http/input'
import { conflict, invalid } from '../http/refusal'
import type { Group } from '../http/router'
import { readColumns, readSheet } from '../output/sheetFile'

const BASE = '/api/v1/desktop/pricing'

export const pricing: Group = {
  success: {
    [`GET ${BASE}/rules`]: ['pricing.view', ({ company }) => ({ rows: pricingOf(company).rules.rows })],
    [`POST ${BASE}/rules`]: ['pricing.manage', saveRule],
    [`POST ${BASE}/rules/{id}`]: ['pricing.manage', saveRule],
    [`POST ${BASE}/batches/from-rules`]: ['pricing.manage', fromRules],
    [`POST ${BASE}/batches/from-file`]: ['pricing.manage', fromFile],
    [`POST ${BASE}/batches/{id}/approve`]: ['pricing.approve', approve],
    [`POST ${BASE}/batches/{id}/reject`]: ['pricing.approve', reject],
    [`POST ${BASE}/automatic/run`]: ['pricing.manage', runAutomatic],
    [`GET ${BASE}/promotions`]: ['pricing.view', promotions],
    [`POST ${BASE}/promotions`]: ['pricing.manage', createPromotion],
    [`POST ${BASE}/promotions/{id}/cancel`]: ['pricing.manage', cancelPromotion],
    [`GET ${BASE}/history`]: ['pricing.view', history],
  },
}

const ruleFields = z.object({
  scope: z.enum(['default', 'category', 'brand', 'product']),
  scope_value: text,
  target_margin_pct: number.refine((value) => value >= 1 && value <= 89, 'الهامش المستهدف بين 1% و89%.'),
  minimum_margin_pct: number.refine((value) => value >= 0 && value < 90, 'الهامش الأدنى غير صحيح.'),
  extra_cost: number.refine((value) => value >= 0, 'المصاريف غير صحيحة.'),
  rounding_step: number.pipe(z.int().min(1)),
  automatic: flag,
  max_auto_change_pct: number.refine((value) => value >= 0, 'أقصى تغيير غير صحيح.'),
  approval_required: flag,
  active: flag,
})
type Rule = z.infer<typeof ruleFields> & { id: number }

interface Row {
  id: number
  product_id: number | null
  name: string
  ref: string
  old_price: number | null
  new_price: number | null
  cost_basis: number | null
  minimum_price: number | null
  verdict: 'up' | 'down' | 'same' | 'below_minimum' | 'unmatched' | 'invalid'
  note: string
  applied: boolean
}

interface Batch {
  id: number
  label: string
  source: string
  status: 'draft' | 'applied' | 'rejected'
  rows: Row[]
}

interface Promotion {
  id: number
  product_id: number
  promo_price: number
  regular_price: number | null
  starts_at: string
  ends_at: string
  status: 'scheduled' | 'running' | 'ended' | 'cancelled' | 'conflict'
  note: string
}

const pricingOf = partOf(() => {
  const rules = new Table<Rule>()
  const shared = { extra_cost: 0, rounding_step: 250, max_auto_change_pct: 10, approval_required: true, active: true }
  const all = { scope: 'default', scope_value: '', target_margin_pct: 20, minimum_margin_pct: 8 } as const
  const cables = { scope: 'category', scope_value: 'كيبلات', target_margin_pct: 30, minimum_margin_pct: 12 } as const
  rules.add({ ...shared, ...all, automatic: false })
  rules.add({ ...shared, ...cables, automatic: true })
  return { rules, batches: new Table<Batch>(), promotions: new Table<Promotion>() }
})

function saveRule(call: Call) {
  const { rules } = pricingOf(call.company)
  const rule = call.request.path.endsWith('/rules') ? undefined : rules.get(call.id(), 'القاعدة غير موجودة.')
  const sent = call.read(ruleFields)
  if (sent.minimum_margin_pct > sent.target_margin_pct) throw invalid('الهامش الأدنى أكبر من المستهدف.')
  if (sent.scope === 'default') sent.scope_value = ''
  else if (!sent.scope_value) throw invalid('حدد ما تشمله القاعدة.')
  const twin = rules.rows.find(
    (other) => other !== rule && other.scope === sent.scope && other.scope_value === sent.scope_value,
  )
  if (twin) throw conflict('توجد قاعدة أخرى لنفس النطاق.')
  return { rule: rule ? Object.assign(rule, sent) : rules.add(sent) }
}

const COVERS = {
  product: (product: Product, value: string) => String(product.id) === value,
  brand: (product: Product, value: string) => product.brand === value,
  category: (product: Product, value: string) => product.category === value,
  default: () => true,
}
/** The narrowest rule that covers a product. */
function ruleFor(company: Company, product: Product): Rule | undefined {
  const active = pricingOf(company).rules.rows.filter((rule) => rule.active)
  for (const scope of ['product', 'brand', 'category', 'default'] as const) {
    const rule = active.find((rule) => rule.scope === scope && COVERS[scope](product, rule.scope_value))
    if (rule) return rule
  }
  return undefined
}

const priceFor = (cost: number, marginPct: number) => cost / (1 - marginPct / 100)
const safePrice = (rule: Rule | undefined, cost: number) =>
  rule ? Math.ceil(priceFor(cost + rule.extra_cost, rule.minimum_margin_pct)) : cost
const targetPrice = ({ extra_cost, target_margin_pct, rounding_step }: Rule, cost: number) =>
  Math.ceil(priceFor(cost + extra_cost, target_margin_pct) / rounding_step) * rounding_step

function judge(
  company: Company,
  product: Product,
  newPrice: number,
  cost = product.buy_price,
): Omit<Row, 'id' | 'ref'> {
  const minimum_price = safePrice(ruleFor(company, product), cost)
  const { sale_price: old_price } = product
  const change = newPrice - old_price
  return {
    product_id: product.id,
    name: product.name,
    old_price,
    new_price: newPrice,
    cost_basis: cost,
    minimum_price,
    verdict: newPrice < minimum_price ? 'below_minimum' : change > 0 ? 'up' : change < 0 ? 'down' : 'same',
    note: '',
    applied: false,
  }
}

const isChange = ({ verdict }: Row) => verdict === 'up' || verdict === 'down'

function showBatch(batch: Batch) {
  return {
    ...batch,
    counts: Object.fromEntries(
      [...groupBy(batch.rows, (row) => row.verdict)].map(([name, rows]) => [name, rows.length]),
    ),
    net_change_per_unit: sum(batch.rows.filter(isChange), (row) => (row.new_price ?? 0) - (row.old_price ?? 0)),
  }
}

/** More would be no preview any more. */
const MOST_ROWS = 10_000

function fromRules({ company }: Call) {
  const rows = company.products.rows
    .flatMap((product) => {
      const rule = product.active && product.buy_price > 0 ? ruleFor(company, product) : undefined
      return rule ? [{ ...judge(company, product, targetPrice(rule, product.buy_price)), ref: product.sku }] : []
    })
    .filter((row) => row.verdict !== 'same')
    .slice(0, MOST_ROWS)
    .map((row, index) => ({ id: index + 1, ...row }))
  const batch = { label: 'اقتراح من قواعد الهامش', source: 'rules', status: 'draft', rows } as const
  return { batch: showBatch(pricingOf(company).batches.add(batch)) }
}

const FILE_COLUMNS = {
  barcode: /^(الباركود|barcode)$/i,
  model: /^(الموديل|رقم الموديل|الرمز|sku|model)$/i,
  price: /^(سعر البيع|السعر|price)$/i,
  cost: /^(سعر الشراء|الكلفة|الكلفه|cost)$/i,
}

function fromFile(call: Call) {
  const { company, request } = call
  const { supplier } = call.read(z.object({ supplier: text }))
  const rows = readColumns(readSheet(request.files[0]), FILE_COLUMNS).slice(0, MOST_ROWS)
  const proposed = rows.map(({ barcode = '', model = '', price = '', cost = '' }, index): Row => {
    const ref = barcode || model
    const product = company.products.rows.find(
      (product) => (barcode && product.barcode === barcode) || (model && product.sku === model),
    )
    const nothing = {
      old_price: null,
      new_price: null,
      cost_basis: null,
      minimum_price: null,
      note: '',
      applied: false,
    }
    const row = { id: index + 1, ref }
    if (!product) return { ...row, ...nothing, product_id: null, name: '', verdict: 'unmatched' }
    const [newCost, newPrice] = [cost, price].map((typed) => Number(typed.replaceAll(',', ''))) as [number, number]
    const basis = newCost > 0 ? newCost : product.buy_price
    const rule = ruleFor(company, product)
    const wanted = newPrice > 0 ? newPrice : newCost > 0 && rule ? targetPrice(rule, newCost) : 0
    if (!Number.isInteger(wanted) || wanted <= 0)
      return { ...row, ...nothing, product_id: product.id, name: product.name, verdict: 'invalid' }
    return { ...row, ...judge(company, product, wanted, basis) }
  })
  const label = ['قائمة أسعار', supplier].filter(Boolean).join(' — ')
  const batch = { label, source: 'file', status: 'draft', rows: proposed } as const
  return { batch: showBatch(pricingOf(company).batches.add(batch)) }
}

function draftOf(call: Call) {
  const batch = pricingOf(call.company).batches.get(call.id(), 'الدفعة غير موجودة.')
  if (batch.status !== 'draft') throw conflict(batch.status === 'applied' ? 'طُبّقت هذه الدفعة.' : 'رُفضت هذه الدفعة.')
  return batch
}

function approve(call: Call) {
  const { company } = call
  const batch = draftOf(call)
  const result = { applied: 0, stale: 0, skipped: 0 }
  for (const row of batch.rows) {
    const product = company.products.find(row.product_id)
    if (!product || row.new_price === null || !isChange(row)) result.skipped++
    else if (product.sale_price !== row.old_price) result.stale++
    else {
      setPrice(company, product, row.new_price, 'batch', batch.label)
      row.applied = true
      result.applied++
    }
  }
  batch.status = 'applied'
  return { result }
}

function reject(call: Call) {
  draftOf(call).status = 'rejected'
  return {}
}

/** Changes what the rules let it change without asking. */
function runAutomatic({ company }: Call) {
  const result = { applied: 0, needs_approval: 0 }
  for (const product of company.products.rows) {
    const rule = product.active && product.buy_price > 0 ? ruleFor(company, product) : undefined
    if (!rule?.automatic) continue
    const wanted = targetPrice(rule, product.buy_price)
    const changePct = (Math.abs(wanted - product.sale_price) / product.sale_price) * 100
    if (!changePct) continue
    if (rule.approval_required || changePct > rule.max_auto_change_pct) result.needs_approval++
    else {
      setPrice(company, product, wanted, 'auto_rule')
      result.applied++
    }
  }
  return { result }
}

/** Starts and ends the promotions that are due. One whose product got another price meanwhile leaves it alone. */
export function runPromotions(company: Company) {
  const now = timestamp(company.now())
  for (const promotion of pricingOf(company).promotions.rows) {
    const { status, promo_price, starts_at, ends_at } = promotion
    if (status === 'scheduled' && starts_at <= now) {
      const product = company.products.get(promotion.product_id)
      promotion.regular_price = product.sale_price
      promotion.status = 'running'
      setPrice(company, product, promo_price, 'promotion_start')
    }
    if (promotion.status === 'running' && ends_at <= now) endPromotion(company, promotion, 'ended')
  }
}

function endPromotion(company: Company, promotion: Promotion, status: 'ended' | 'cancelled') {
  const product = company.products.get(promotion.product_id)
  const isUntouched = product.sale_price === promotion.promo_price
  promotion.status = isUntouched ? status : 'conflict'
  if (isUntouched && promotion.regular_price !== null)
    setPrice(company, product, promotion.regular_price, 'promotion_end')
}

function promotions({ company }: Call) {
  const rows = pricingOf(company).promotions.rows.toReversed()
  return { rows: rows.map((row) => ({ ...row, product_name: company.products.get(row.product_id).name })) }
}

const moment = z
  .string()
  .regex(/^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2}$/, 'وقت العرض غير صحيح.')
  .transform((time) => `${time}Z`)

function createPromotion(call: Call) {
  const { company } = call
  const sent = call.read(z.object({ product_id: id, promo_price: amount, starts_at: moment, ends_at: moment }))
  const product = company.products.get(sent.product_id, 'المنتج غير موجود.')
  if (sent.ends_at <= sent.starts_at || sent.ends_at <= timestamp(company.now()))
    throw invalid('نهاية العرض يجب أن تكون بعد بدايته وبعد الآن.')
  if (sent.promo_price >= product.sale_price) throw invalid('سعر العرض يجب أن يكون أقل من السعر الحالي.')
  if (sent.promo_price < safePrice(ruleFor(company, product), product.buy_price))
    throw invalid('سعر العرض أقل من الحد الآمن.')
  const { promotions } = pricingOf(company)
  const overlaps = promotions.rows.some(
    (other) =>
      other.product_id === product.id &&
      ['scheduled', 'running'].includes(other.status) &&
      other.starts_at < sent.ends_at &&
      other.ends_at > sent.starts_at,
  )
  if (overlaps) throw conflict('للمنتج عرض آخر ضمن هذه الفترة.')
  const made = promotions.add({ ...sent, regular_price: product.sale_price, status: 'scheduled', note: '' })
  runPromotions(company)
  return { id: made.id, status: made.status }
}

function cancelPromotion(call: Call) {
  const promotion = pricingOf(call.company).promotions.get(call.id(), 'العرض غير موجود.')
  if (promotion.status === 'running') endPromotion(call.company, promotion, 'cancelled')
  else if (promotion.status === 'scheduled') promotion.status = 'cancelled'
  else throw conflict('انتهى العرض أو أُلغي مسبقاً.')
  return { status: promotion.status }
}

/** The newest changes, a whole batch at least. */
function history({ company }: Call) {
  const rows = priceChangesOf(company).rows.slice(-MOST_ROWS).reverse()
  return { rows: rows.map((row) => ({ ...row, product_name: company.products.get(row.product_id).name })) }
}
