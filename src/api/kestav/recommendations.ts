import { z } from 'zod'
import { apiRequest } from '../request'
import { namedRecord, successEnvelope } from './schemas'

export const RELATION_KINDS = ['accessory', 'compatible', 'upgrade', 'service'] as const
export type RelationKind = (typeof RELATION_KINDS)[number]

const productRelation = z.object({
  id: z.int(),
  source_product_id: z.int(),
  source_name: z.string(),
  target_product_id: z.int(),
  target_name: z.string(),
  relation_type: z.enum(RELATION_KINDS),
  compatibility_note: z.string(),
  priority: z.number(),
  /** Somebody has made sure that they fit; only then do customers see it. */
  verified: z.boolean(),
})
export type ProductRelation = z.infer<typeof productRelation>

const productBundle = z.object({
  id: z.int(),
  title: z.string(),
  description: z.string(),
  product_ids: z.array(z.int()),
  active: z.boolean(),
  products: z.array(namedRecord),
})
export type ProductBundle = z.infer<typeof productBundle>

const recommendationPreview = successEnvelope({
  accessories: z.array(z.looseObject({ id: z.int(), note: z.string().nullish() })),
  bought_together: z.array(z.int()),
  upgrades: z.array(z.looseObject({ id: z.int(), benefits: z.array(z.string()).optional() })),
  similar: z.array(z.int()),
  /** Product id → name. */
  names: z.record(z.string(), z.string()),
})
export type RecommendationPreview = z.infer<typeof recommendationPreview>

/** The same pair and kind again changes the relation. */
export type RelationRequest = Omit<ProductRelation, 'id' | 'source_name' | 'target_name'>
export type BundleRequest = Omit<ProductBundle, 'id' | 'products'>

const BASE = '/api/v1/desktop/recommendations'

export const recommendations = {
  relations: (productId?: number | null) =>
    apiRequest(
      {
        method: 'GET',
        path: `${BASE}/relations`,
        query: { product_id: productId ? String(productId) : undefined },
      },
      successEnvelope({ rows: z.array(productRelation) }),
    ),

  saveRelation: (relation: RelationRequest) =>
    apiRequest(
      { method: 'POST', path: `${BASE}/relations`, body: { ...relation } },
      successEnvelope({ relation: productRelation }),
    ),

  deleteRelation: (id: number) =>
    apiRequest({ method: 'POST', path: `${BASE}/relations/${id}/delete`, body: {} }, successEnvelope({})),

  bundles: () =>
    apiRequest({ method: 'GET', path: `${BASE}/bundles` }, successEnvelope({ rows: z.array(productBundle) })),

  saveBundle: (id: number | null | undefined, bundle: BundleRequest) =>
    apiRequest(
      { method: 'POST', path: id ? `${BASE}/bundles/${id}` : `${BASE}/bundles`, body: { ...bundle } },
      successEnvelope({ bundle: productBundle }),
    ),

  /** What the store shows beside a product. */
  preview: (productId: number) =>
    apiRequest({ method: 'GET', path: `${BASE}/preview/${productId}`, timeoutMs: 30_000 }, recommendationPreview),
}
