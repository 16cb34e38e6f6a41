import { expect } from 'vitest'
import { recommendations } from '../../src/api/kestav/recommendations'
import { storeAnalytics } from '../../src/api/kestav/storeAnalytics'
import type { Contract } from './world'

export const storeAnalyticsContract: Contract<typeof storeAnalytics> = {
  async settings({ signIn }) {
    expect(await storeAnalytics.settings()).toMatchObject({ design_v2: true })
    await signIn('maryam.j')
    await expect(storeAnalytics.settings()).rejects.toMatchObject({ kind: 'forbidden' })
  },
  async saveSettings() {
    await storeAnalytics.saveSettings({ design_v2: false })
    await storeAnalytics.saveSettings({ about_text: 'متجر الرافدين' })
    expect(await storeAnalytics.settings()).toMatchObject({ design_v2: false, about_text: 'متجر الرافدين' })
  },
  async dashboard({ signIn }) {
    const month = await storeAnalytics.dashboard(30)
    const quarter = await storeAnalytics.dashboard(90)
    expect(quarter.sales.orders).toBeGreaterThan(month.sales.orders)
    await signIn('ali.h')
    await expect(storeAnalytics.dashboard(7)).rejects.toMatchObject({ kind: 'forbidden' })
  },
  async setExperiment() {
    expect(await storeAnalytics.setExperiment(25)).toMatchObject({ holdout_pct: 25 })
    expect((await storeAnalytics.dashboard(7)).recommendations.experiment?.holdout_pct).toBe(25)
    await storeAnalytics.setExperiment(0)
    expect((await storeAnalytics.dashboard(7)).recommendations.experiment).toBeNull()
    await expect(storeAnalytics.setExperiment(51)).rejects.toMatchObject({ kind: 'validation' })
  },
}

const relation = {
  source_product_id: 5,
  target_product_id: 6,
  relation_type: 'accessory' as const,
  compatibility_note: 'VESA 400',
  priority: 50,
  verified: false,
}
const bundle = { title: 'جهّز مكتبك', description: '', active: true, product_ids: [5, 6] }

export const recommendationsContract: Contract<typeof recommendations> = {
  async relations() {
    expect((await recommendations.relations()).rows).toHaveLength(3)
    expect((await recommendations.relations(5)).rows).toEqual([])
  },
  async saveRelation() {
    const { relation: saved } = await recommendations.saveRelation(relation)
    // The same pair and kind is the same relation.
    const { relation: verified } = await recommendations.saveRelation({ ...relation, verified: true })
    expect(verified).toEqual({ ...saved, verified: true })
    const itself = recommendations.saveRelation({ ...relation, target_product_id: 5 })
    await expect(itself).rejects.toMatchObject({ kind: 'validation' })
  },
  async deleteRelation() {
    const { relation: saved } = await recommendations.saveRelation(relation)
    await recommendations.deleteRelation(saved.id)
    expect((await recommendations.relations(5)).rows).toEqual([])
    await expect(recommendations.deleteRelation(saved.id)).rejects.toMatchObject({ kind: 'not_found' })
  },
  bundles: async () => expect((await recommendations.bundles()).rows).toHaveLength(1),
  async saveBundle({ company }) {
    const { bundle: saved } = await recommendations.saveBundle(null, bundle)
    expect(saved.products[1]).toEqual({ id: 6, name: company.products.get(6).name })
    await recommendations.saveBundle(saved.id, { ...bundle, active: false })
    expect((await recommendations.bundles()).rows[0]).toMatchObject({ id: saved.id, active: false })
    const alone = recommendations.saveBundle(null, { ...bundle, product_ids: [5] })
    await expect(alone).rejects.toMatchObject({ kind: 'validation' })
  },
  async preview() {
    await recommendations.saveRelation(relation)
    expect((await recommendations.preview(5)).accessories).toEqual([])
    await recommendations.saveRelation({ ...relation, verified: true })
    const { accessories, names, similar } = await recommendations.preview(5)
    expect(accessories).toEqual([{ id: 6, note: 'VESA 400' }])
    for (const id of [6, ...similar]) expect(names[id]).toBeTruthy()
  },
}
