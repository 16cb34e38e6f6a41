/*
 * Builds the store dashboard for a span of days and keeps the store's settings and experiment
 * share. The dashboard picks the orders counted as coming from the store, then hands their number
 * or the live ones to a builder for each section. Visits, searches, clicks and timings are not
 * measured: fixed factors derive them from the number of orders, so the same orders give the same
 * figures. Reading and changing the settings or the experiment all pass through one admin check.
 */
import { z } from 'zod'
import { DAY_MS } from '../../../shared/baghdadTime'
import { type Company, partOf } from '../company/company'
import { groupBy, sum } from '../company/lists'
import { quantityOf } from '../company/products'
import type { Order } from '../company/records'
import { isLive, totalOf } from '../company/sales'
import { isAdmin } from '../company/staff'
import { timestamp } from '../company/time'
import type { Call } from '../http/call'
import { number } from '../http/input'
import { forbidden } from '../http/refusal'
import type { Group } from '../http/router'
import { availabilityRequests } from './catalog'

const BASE = '/api/v1/desktop/store-analytics'

export const storeAnalytics: Group = {
  success: {
    [`GET ${BASE}`]: ['view_financial', dashboard],
    [`GET ${BASE}/settings`]: ['view_financial', (call) => settings(call)],
    [`POST ${BASE}/settings`]: ['view_financial', saveSettings],
    [`POST ${BASE}/experiment`]: ['view_financial', setExperiment],
  },
}

/**
 * The holdout share is a percentage and sits beside the settings, so answers that return the
 * settings do not include it.
 */
const storeOf = partOf(() => ({
  settings: { design_v2: true, about_text: '', returns_policy: 'الإرجاع خلال 7 أيام مع الفاتورة.' },
  holdoutPct: 10,
}))

/**
 * Hands out the stored object itself, not a copy; saveSettings depends on this to write into it.
 */
function settings(call: Call) {
  if (!isAdmin(call.user)) throw forbidden('إعدادات المتجر للمدير العام.')
  return storeOf(call.company).settings
}

function saveSettings(call: Call) {
  // Any of the three fields may be left out, and those keep their present value.
  const changed = z
    .object({ design_v2: z.boolean(), about_text: z.string().max(1_500), returns_policy: z.string().max(2_000) })
    .partial()
  // Arguments are worked out from left to right, so the admin check runs before the body is read.
  return Object.assign(settings(call), call.read(changed))
}

function setExperiment(call: Call) {
  // Called only for its admin check; the result is not used.
  settings(call)
  const { holdout_pct } = call.read(
    z.object({ holdout_pct: number.refine((value) => value >= 0 && value <= 50, 'النسبة بين 0 و50%.') }),
  )
  storeOf(call.company).holdoutPct = holdout_pct
  return { holdout_pct }
}

/**
 * A percentage with one decimal: 1 of 3 gives 333 after rounding, then 33.3. With a whole of zero
 * there is no rate, so the answer is null and not 0.
 */
const pct = (part: number, whole: number) => (whole ? Math.round((part / whole) * 1_000) / 10 : null)

/** Every fifth order came through the online store. */
const isFromStore = (order: Order) => order.id % 5 === 0

/** The orders are real; how their buyers moved about in the store follows from them. */
function dashboard({ company, query }: Call) {
  const days = query.number('days') ?? 30
  const from = timestamp(company.now().getTime() - days * DAY_MS)
  // Orders of every status stay in this list, because the cancel and return rates are shares of
  // it; money is reckoned from the live ones alone.
  const all = company.orders.rows.filter((order) => order.created_at >= from && isFromStore(order))
  const live = all.filter(isLive)
  // With a fixed number of sessions per order, the conversion rate comes to 2.6% whenever there
  // are orders.
  const sessions = all.length * 38
  const holdoutPct = storeOf(company).holdoutPct
  // In vitals the place in the list sets the figures. LCP runs 1700, 2050, 2400, 2750, so only
  // checkout misses the 2500 limit; INP runs 140, 180, 220, so product misses 200, and checkout
  // has no value.
  return {
    days,
    behaviour: behaviour(company, all.length, sessions),
    sales: sales(company, all, live),
    recommendations: recommendations(live, sessions, holdoutPct),
    unmet_demand: unmetDemand(company, all.length),
    vitals: ['all', 'home', 'product', 'checkout'].map((page, place) => ({
      page,
      samples: Math.round(sessions / (place + 1)),
      lcp_p75_ms: 1_700 + place * 350,
      cls_p75: 0.04,
      inp_p75_ms: place === 3 ? null : 140 + place * 40,
      passes: { lcp: 1_700 + place * 350 <= 2_500, cls: true, inp: place === 3 ? null : 140 + place * 40 <= 200 },
    })),
    server: {
      since: Math.floor(company.now().getTime() / 1000) - 6 * 3600,
      rows: ['/store', '/store/product', '/store/search', '/store/cart'].map((endpoint, place) => ({
        endpoint,
        count: sessions * (4 - place),
        p50_ms: 24 + place * 9,
        p95_ms: 110 + place * 35,
        max_ms: 900 + place * 120,
      })),
    },
  }
}

function behaviour(company: Company, orders: number, sessions: number) {
  const categories = [...new Set(company.products.rows.slice(0, 60).map((product) => product.category))]
  // Gives each word a falling share of the top count: 30 becomes 30, 15, 10, 8. Words whose share
  // rounds to zero are dropped.
  const counted = (words: readonly string[], most: number) =>
    words.flatMap((word, place) => {
      const count = Math.round(most / (place + 1))
      return count ? [{ query: word, count }] : []
    })
  const [views, added, started] = [sessions * 4, orders * 5, orders * 2]
  const [searches, misses] = [Math.round(sessions * 0.6), Math.round(sessions * 0.05)]
  // Ten orders make 380 sessions, and the funnel then narrows 380, 266, 50, 20, 10.
  return {
    sessions,
    searches,
    searches_no_results: misses,
    no_result_rate: pct(misses, searches),
    top_searches: counted(categories, searches / 4),
    top_no_results: counted(['جهاز عرض', 'كاميرا مراقبة', 'طابعة'], misses / 2),
    product_views: views,
    add_to_cart: added,
    removed_from_cart: orders,
    checkout_started: started,
    orders,
    conversion_rate: pct(orders, sessions),
    funnel: [
      { step: 'زيارة المتجر', count: sessions },
      { step: 'مشاهدة منتج', count: Math.round(sessions * 0.7) },
      { step: 'إضافة للسلة', count: added },
      { step: 'بدء إتمام الطلب', count: started },
      { step: 'طلب', count: orders },
    ],
  }
}

function sales(company: Company, all: readonly Order[], live: readonly Order[]) {
  const revenue = sum(live, totalOf)
  const items = live.flatMap((order) => order.items)
  const units = sum(items, (item) => item.quantity)
  // Cost comes from the order line, so a later change to the product's cost does not alter this
  // margin.
  const margin = revenue - sum(items, (item) => item.quantity * item.cost)
  const ended = (status: Order['status']) => all.filter((order) => order.status === status).length
  // Without live orders the averages are 0, while a rate with nothing to divide by is null.
  return {
    orders: live.length,
    orders_all: all.length,
    revenue,
    average_order_value: live.length ? Math.round(revenue / live.length) : 0,
    units_per_order: live.length ? Math.round((units / live.length) * 10) / 10 : 0,
    estimated_margin: margin,
    estimated_margin_pct: pct(margin, revenue),
    cancel_rate: pct(ended('ملغي'), all.length),
    return_rate: pct(ended('راجع'), all.length),
    top_products: [...groupBy(items, (item) => item.product_id)]
      .map(([product_id, rows]) => ({
        product_id,
        name: company.products.get(product_id).name,
        units: sum(rows, (row) => row.quantity),
      }))
      .sort((a, b) => b.units - a.units)
      .slice(0, 10),
  }
}

/**
 * Only the holdout is measured against this, since at no more than 50% it is the smaller group. At
 * 10% it takes 264 orders: 10,032 sessions, of which 1,003 are held out.
 */
const MIN_SESSIONS = 1_000

function recommendations(live: readonly Order[], sessions: number, holdoutPct: number) {
  // The steps are 15, 30 and 45, so a live order with id 30 counts in the first two sections and
  // one with id 90 in all three.
  const sections = ['accessories', 'bought_together', 'similar'].map((section, place) => {
    // Every so many orders hold a piece that was found there.
    const found = live.filter((order) => order.id % (15 * (place + 1)) === 0)
    const views = Math.round(sessions / (place + 1))
    const clicks = Math.round(views * 0.06)
    return {
      section,
      views,
      clicks,
      ctr: pct(clicks, views),
      attributed_sales: found.length,
      attributed_value: sum(found, (order) => order.items[0]?.price ?? 0),
    }
  })
  // The weight lowers the orders of a group: 40 live orders at a 10% share and 0.85 give 3, while
  // the exposed group gets 36.
  const group = (share: number, weight: number) => {
    const visitors = Math.round(sessions * share)
    const orders = Math.round(live.length * share * weight)
    return { sessions: visitors, orders, conversion_rate: pct(orders, visitors) }
  }
  const share = holdoutPct / 100
  const holdout = group(share, 0.85)
  // A holdout of 0 means no experiment, and the whole block becomes null.
  return {
    sections,
    attributed_value: sum(sections, (section) => section.attributed_value),
    experiment: holdoutPct
      ? {
          holdout_pct: holdoutPct,
          holdout,
          exposed: group(1 - share, 1),
          enough_data: holdout.sessions >= MIN_SESSIONS,
          min_sessions_per_group: MIN_SESSIONS,
        }
      : null,
  }
}

function unmetDemand(company: Company, orders: number) {
  const missing = company.products.rows.filter((product) => product.store_visible && !quantityOf(product, null))
  // Views fall with the place in the list: ten orders give 30, 15, 10 and so on.
  return {
    viewed_out_of_stock: missing
      .slice(0, 8)
      .map(({ id: product_id, name }, place) => ({ product_id, name, views: Math.round((orders * 3) / (place + 1)) })),
    availability_requests: [...groupBy(availabilityRequests(company), (request) => request.catalog_product_id)].map(
      ([catalog_id, requests]) => ({ catalog_id, title: requests[0]?.product ?? '', requests: requests.length }),
    ),
  }
}
