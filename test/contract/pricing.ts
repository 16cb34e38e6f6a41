import { expect } from 'vitest'
import { PRICING_RULE_DEFAULTS, pricing } from '../../src/api/kestav/pricing'
import type { Contract } from './world'

const category = { ...PRICING_RULE_DEFAULTS, scope: 'category' as const, scope_value: 'شبكات' }
/** As the window sends a time: UTC without a zone letter. */
const inMinutes = (minutes: number) => new Date(Date.now() + minutes * 60_000).toISOString().slice(0, 19)
const priceList = (text: string) => ({ name: 'prices.csv', data: new TextEncoder().encode(text) })

export const pricingContract: Contract<typeof pricing> = {
  rules: async () => expect((await pricing.rules()).rows).toHaveLength(2),

  async saveRule({ signIn }) {
    const { rule } = await pricing.saveRule(null, category)
    expect((await pricing.saveRule(rule.id, { ...rule, extra_cost: 500 })).rule).toMatchObject({ extra_cost: 500 })
    await expect(pricing.saveRule(null, category)).rejects.toMatchObject({ kind: 'conflict' })
    const tooHigh = { ...category, scope_value: 'إنارة', target_margin_pct: 95 }
    await expect(pricing.saveRule(null, tooHigh)).rejects.toMatchObject({ kind: 'validation' })
    await signIn('maryam.j')
    await expect(pricing.saveRule(null, category)).rejects.toMatchObject({ kind: 'forbidden' })
  },

  async fromRules({ company }) {
    const product = company.products.get(1)
    Object.assign(product, { active: true, buy_price: 450_000, sale_price: 500_000 })
    const rule = { ...PRICING_RULE_DEFAULTS, scope: 'product' as const, scope_value: '1' }
    await pricing.saveRule(null, rule)
    const { batch } = await pricing.fromRules()
    expect(batch.rows.find((row) => row.product_id === 1)).toMatchObject({ new_price: 563_000, verdict: 'up' })
    expect(product.sale_price).toBe(500_000)
  },

  async fromFile({ company }) {
    const [first, second] = [company.products.get(1), company.products.get(2)]
    const lines = [`${first.barcode},${first.sale_price * 2}`, `${second.barcode},1`, '000,5', `${first.barcode},؟`]
    const { batch } = await pricing.fromFile(priceList(`الباركود,سعر البيع\n${lines.join('\n')}`), 'مورد')
    expect(batch.rows.map((row) => row.verdict)).toEqual(['up', 'below_minimum', 'unmatched', 'invalid'])
    expect(batch).toMatchObject({ label: 'قائمة أسعار — مورد', net_change_per_unit: first.sale_price })
  },

  async approve({ company }) {
    const [first, second, third] = [1, 2, 3].map((id) => company.products.get(id))
    if (!first || !second || !third) throw new Error('too few products')
    const doubled = [first, second].map((product) => `${product.barcode},${product.sale_price * 2}`)
    const { batch } = await pricing.fromFile(priceList(`barcode,price\n${doubled.join('\n')}\n${third.barcode},1`), '')
    const before = first.sale_price
    second.sale_price += 250
    expect((await pricing.approve(batch.id)).result).toEqual({ applied: 1, stale: 1, skipped: 1 })
    expect(first.sale_price).toBe(before * 2)
    await expect(pricing.approve(batch.id)).rejects.toMatchObject({ kind: 'conflict' })
  },

  async reject() {
    const { batch } = await pricing.fromRules()
    await pricing.reject(batch.id)
    await expect(pricing.approve(batch.id)).rejects.toMatchObject({ kind: 'conflict' })
  },

  async runAutomatic({ company }) {
    const product = company.products.get(1)
    Object.assign(product, { active: true, buy_price: 8_000, sale_price: 9_750 })
    const rule = { ...PRICING_RULE_DEFAULTS, scope: 'product' as const, scope_value: '1', automatic: true }
    await pricing.saveRule(null, { ...rule, approval_required: false })
    expect((await pricing.runAutomatic()).result.applied).toBe(1)
    expect(product.sale_price).toBe(10_000)
  },

  async promotions() {
    expect((await pricing.promotions()).rows).toEqual([])
  },

  async createPromotion({ company }) {
    const product = company.products.get(1)
    const price = product.sale_price
    const offer = { product_id: 1, starts_at: inMinutes(-5), ends_at: inMinutes(60) }
    const tooCheap = pricing.createPromotion({ ...offer, promo_price: 1 })
    await expect(tooCheap).rejects.toMatchObject({ kind: 'validation' })
    expect(await pricing.createPromotion({ ...offer, promo_price: price - 250 })).toMatchObject({ status: 'running' })
    expect(product.sale_price).toBe(price - 250)
    expect((await pricing.promotions()).rows).toMatchObject([{ regular_price: price, product_name: product.name }])
  },

  async cancelPromotion({ company }) {
    const product = company.products.get(1)
    const price = product.sale_price
    const offer = { product_id: 1, promo_price: price - 250, starts_at: inMinutes(-5), ends_at: inMinutes(60) }
    const { id } = await pricing.createPromotion(offer)
    expect(await pricing.cancelPromotion(id)).toMatchObject({ status: 'cancelled' })
    expect(product.sale_price).toBe(price)
    // A price that somebody set meanwhile stays.
    const { id: second } = await pricing.createPromotion(offer)
    product.sale_price = price + 1_000
    expect(await pricing.cancelPromotion(second)).toMatchObject({ status: 'conflict' })
    expect(product.sale_price).toBe(price + 1_000)
  },

  async history({ company }) {
    const { sale_price: price } = company.products.get(1)
    const offer = { product_id: 1, promo_price: price - 250, starts_at: inMinutes(-5), ends_at: inMinutes(60) }
    await pricing.createPromotion(offer)
    expect((await pricing.history()).rows[0]).toMatchObject({ old_price: price, source: 'promotion_start' })
  },
}
