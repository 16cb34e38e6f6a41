import { z } from 'zod'
import { get, post } from './calls'
import { nullableNumber, successEnvelope } from './schemas'

const count = z.number()
/** In percent; null when there is nothing to reckon with. */
const rate = nullableNumber
const passes = z.boolean().nullable()

const searchCount = z.object({ query: z.string(), count })
export type SearchCount = z.infer<typeof searchCount>

const visitors = z.object({ sessions: count, orders: count, conversion_rate: rate })

const storeAnalyticsDashboard = successEnvelope({
  days: count,
  behaviour: z.object({
    sessions: count,
    searches: count,
    searches_no_results: count,
    no_result_rate: rate,
    top_searches: z.array(searchCount),
    top_no_results: z.array(searchCount),
    product_views: count,
    add_to_cart: count,
    removed_from_cart: count,
    checkout_started: count,
    orders: count,
    conversion_rate: rate,
    funnel: z.array(z.object({ step: z.string(), count })),
  }),
  sales: z.object({
    orders: count,
    orders_all: count,
    revenue: count,
    average_order_value: count,
    units_per_order: count,
    estimated_margin: count,
    estimated_margin_pct: rate,
    cancel_rate: rate,
    return_rate: rate,
    top_products: z.array(z.object({ product_id: count, name: z.string(), units: count })),
  }),
  recommendations: z.object({
    sections: z.array(
      z.object({
        section: z.string(),
        views: count,
        clicks: count,
        ctr: rate,
        attributed_sales: count,
        attributed_value: count,
      }),
    ),
    attributed_value: count,
    /** Some visitors see no recommendations, to compare with. */
    experiment: z
      .object({
        holdout_pct: count,
        holdout: visitors,
        exposed: visitors,
        enough_data: z.boolean(),
        min_sessions_per_group: count,
      })
      .nullable(),
  }),
  unmet_demand: z.object({
    viewed_out_of_stock: z.array(z.object({ product_id: count, name: z.string(), views: count })),
    availability_requests: z.array(z.object({ catalog_id: count, title: z.string(), requests: count })),
  }),
  /** How fast the pages were for three visitors out of four. */
  vitals: z.array(
    z.object({
      page: z.string(),
      samples: count,
      lcp_p75_ms: nullableNumber,
      cls_p75: nullableNumber,
      inp_p75_ms: nullableNumber,
      passes: z.object({ lcp: passes, cls: passes, inp: passes }),
    }),
  ),
  server: z.object({
    since: count,
    rows: z.array(z.object({ endpoint: z.string(), count, p50_ms: count, p95_ms: count, max_ms: count })),
  }),
})
export type StoreAnalyticsDashboard = z.infer<typeof storeAnalyticsDashboard>

const storeSettings = successEnvelope({
  /** The store's new design is on. */
  design_v2: z.boolean(),
  about_text: z.string(),
  returns_policy: z.string(),
})
export type StoreSettings = z.infer<typeof storeSettings>

const BASE = '/api/v1/desktop/store-analytics'

export const storeAnalytics = {
  settings: () => get(`${BASE}/settings`, storeSettings),

  saveSettings: (changed: Partial<Omit<StoreSettings, 'success'>>) => post(`${BASE}/settings`, storeSettings, changed),

  dashboard: (days: 7 | 30 | 90) => get(BASE, storeAnalyticsDashboard, { days }, { timeoutMs: 60_000 }),

  /** The share of visitors who see no recommendations, up to 50; 0 ends the experiment. */
  setExperiment: (holdoutPct: number) =>
    post(`${BASE}/experiment`, successEnvelope({ holdout_pct: count }), { holdout_pct: holdoutPct }),
}
