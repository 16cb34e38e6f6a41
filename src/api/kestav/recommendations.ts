/*
 * Keeps the links between products and the bundles they are sold in, and fetches a preview of the
 * resulting suggestions. Each call checks its reply against a zod schema, and the request types
 * are cut from the reply types by leaving out what the server fills in, so a new field appears on
 * both sides.
 */
import { z } from 'zod'
import { get, post } from './calls'
import { namedRecord, successEnvelope, successRows } from './schemas'

/**
 * Feeds both the type and the enum of productRelation; one relation of an unlisted kind fails the
 * whole list.
 */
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

/**
 * product_ids is what gets saved; products holds the matching named records and comes only with
 * the reply, so BundleRequest omits it.
 */
const productBundle = z.object({
  id: z.int(),
  title: z.string(),
  description: z.string(),
  product_ids: z.array(z.int()),
  active: z.boolean(),
  products: z.array(namedRecord),
})
export type ProductBundle = z.infer<typeof productBundle>

/**
 * Accessories and upgrades are objects with extra details, while bought_together and similar are
 * plain ids. Their names are found in the names record, whose keys are the ids as text.
 */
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
type BundleRequest = Omit<ProductBundle, 'id' | 'products'>

const BASE = '/api/v1/desktop/recommendations'

export const recommendations = {
  // Null, undefined and 0 all ask without a product filter. An id is sent as text, 7 as "7".
  relations: (productId?: number | null) =>
    get(`${BASE}/relations`, successRows(productRelation), {
      product_id: productId ? String(productId) : undefined,
    }),

  saveRelation: (relation: RelationRequest) =>
    post(`${BASE}/relations`, successEnvelope({ relation: productRelation }), relation),

  deleteRelation: (id: number) => post(`${BASE}/relations/${id}/delete`, successEnvelope({}), {}),

  bundles: () => get(`${BASE}/bundles`, successRows(productBundle)),

  // An id leads to the path of that bundle; null, undefined or 0 posts to the collection. The body
  // is the same in both cases, so the id decides alone.
  saveBundle: (id: number | null | undefined, bundle: BundleRequest) =>
    post(id ? `${BASE}/bundles/${id}` : `${BASE}/bundles`, successEnvelope({ bundle: productBundle }), bundle),

  /** What the store shows beside a product. */
  preview: (productId: number) =>
    get(`${BASE}/preview/${productId}`, recommendationPreview, undefined, { timeoutMs: 30_000 }),
}
