/*
 * Keeps hand-made links between products and bundles of products for each company, and works out
 * what the store shows beside a product. The route table leads to handlers that reach both tables
 * through linksOf, so a saved row is found again only if that returns the same tables for the same
 * company. Answers add product names looked up at that moment, because the tables hold only ids.
 * The preview joins the verified links with suggestions counted from orders and categories, which
 * are not stored.
 */
import { z } from 'zod'
import { type Company, partOf } from '../company/company'
import { isLive } from '../company/sales'
import { Table } from '../company/tables'
import type { Call } from '../http/call'
import { flag, id, number, requiredText, text } from '../http/input'
import { invalid } from '../http/refusal'
import type { Group } from '../http/router'

const BASE = '/api/v1/desktop/recommendations'

export const recommendations: Group = {
  success: {
    [`GET ${BASE}/relations`]: ['can_manage_inventory', listRelations],
    [`POST ${BASE}/relations`]: ['edit_product', saveRelation],
    [`POST ${BASE}/relations/{id}/delete`]: ['edit_product', deleteRelation],
    [`GET ${BASE}/bundles`]: ['can_manage_inventory', listBundles],
    [`POST ${BASE}/bundles`]: ['edit_product', saveBundle],
    [`POST ${BASE}/bundles/{id}`]: ['edit_product', saveBundle],
    [`GET ${BASE}/preview/{id}`]: ['can_manage_inventory', preview],
  },
}

/**
 * A relation has a direction: the preview of the source product shows the target, not the other
 * way round.
 */
interface Relation {
  id: number
  source_product_id: number
  target_product_id: number
  relation_type: 'accessory' | 'compatible' | 'upgrade' | 'service'
  compatibility_note: string
  /**
   * A higher number comes first in the preview.
   */
  priority: number
  /**
   * An unverified relation still appears in the list but is left out of the preview.
   */
  verified: boolean
}

interface Bundle {
  id: number
  title: string
  description: string
  active: boolean
  product_ids: number[]
}

/**
 * The starting rows need four products; with fewer, both tables begin empty.
 */
const linksOf = partOf((company) => {
  const relations = new Table<Relation>()
  const bundles = new Table<Bundle>()
  const [first, second, third, fourth] = company.products.rows.map((product) => product.id)
  if (first && second && third && fourth) {
    const link = { source_product_id: first, priority: 50 }
    relations.add({
      ...link,
      target_product_id: third,
      relation_type: 'accessory',
      compatibility_note: 'يعمل مع كل المنافذ',
      verified: true,
    })
    relations.add({
      ...link,
      target_product_id: second,
      relation_type: 'upgrade',
      compatibility_note: 'شحن أسرع',
      verified: true,
    })
    relations.add({
      ...link,
      target_product_id: fourth,
      relation_type: 'compatible',
      compatibility_note: '',
      verified: false,
    })
    bundles.add({ title: 'عدة السيارة', description: '', active: true, product_ids: [first, third, fourth] })
  }
  return { relations, bundles }
})

const showRelation = ({ products }: Company, relation: Relation) => ({
  ...relation,
  source_name: products.get(relation.source_product_id).name,
  target_name: products.get(relation.target_product_id).name,
})

function listRelations({ company, query }: Call) {
  const productId = query.number('product_id')
  // Without a product_id every relation passes; with one, the product may stand at either end.
  const found = linksOf(company).relations.rows.filter(
    (relation) => !productId || relation.source_product_id === productId || relation.target_product_id === productId,
  )
  return { rows: found.reverse().map((relation) => showRelation(company, relation)) }
}

function saveRelation(call: Call) {
  const { company } = call
  const sent = call.read(
    z.object({
      source_product_id: id,
      target_product_id: id,
      relation_type: z.enum(['accessory', 'compatible', 'upgrade', 'service']),
      compatibility_note: text,
      priority: number,
      verified: flag,
    }),
  )
  if (sent.source_product_id === sent.target_product_id) throw invalid('اختر منتجين مختلفين.')
  for (const productId of [sent.source_product_id, sent.target_product_id])
    company.products.get(productId, 'المنتج غير موجود.')
  const { relations } = linksOf(company)
  // Source, target and type together identify a relation. Sending the same three again updates the
  // note, priority and verified mark of the row already there, while another type or the opposite
  // direction makes a new row.
  const existing = relations.rows.find(
    (relation) =>
      relation.source_product_id === sent.source_product_id &&
      relation.target_product_id === sent.target_product_id &&
      relation.relation_type === sent.relation_type,
  )
  return { relation: showRelation(company, existing ? Object.assign(existing, sent) : relations.add(sent)) }
}

function deleteRelation(call: Call) {
  linksOf(call.company).relations.remove(call.id())
  return {}
}

const showBundle = ({ products }: Company, bundle: Bundle) => ({
  ...bundle,
  products: bundle.product_ids.map((productId) => ({ id: productId, name: products.get(productId).name })),
})

function listBundles({ company }: Call) {
  // These rows are the table's own array, so they are copied before being turned round; an
  // in-place reverse would reorder the table itself.
  const rows = linksOf(company).bundles.rows.toReversed()
  return { rows: rows.map((bundle) => showBundle(company, bundle)) }
}

function saveBundle(call: Call) {
  const { company } = call
  const { bundles } = linksOf(company)
  // Creating and updating share this handler, and the path tells them apart: one ending in
  // /bundles creates, while /bundles/7 looks up bundle 7.
  const bundle = call.request.path.endsWith('/bundles') ? undefined : bundles.get(call.id(), 'الباقة غير موجودة.')
  const sent = call.read(
    z.object({
      title: requiredText('اكتب عنوان الباقة.'),
      description: text,
      active: flag,
      product_ids: z.array(id).min(2, 'الباقة من 2 إلى 12 منتجاً.').max(12, 'الباقة من 2 إلى 12 منتجاً.'),
    }),
  )
  for (const productId of sent.product_ids) company.products.get(productId, 'أحد المنتجات غير موجود.')
  // An update replaces all four fields, so product_ids must hold the whole list and not just the
  // additions.
  return { bundle: showBundle(company, bundle ? Object.assign(bundle, sent) : bundles.add(sent)) }
}

/** What the store shows beside a product. */
function preview(call: Call) {
  const { company } = call
  const product = company.products.get(call.id(), 'المنتج غير موجود.')
  // The filter has already made a new array, so sorting it leaves the table's order alone.
  const related = linksOf(company)
    .relations.rows.filter((relation) => relation.verified && relation.source_product_id === product.id)
    .sort((a, b) => b.priority - a.priority)
  const upgrades = related.filter((relation) => relation.relation_type === 'upgrade')
  // Everything that is not an upgrade lands here, including the compatible and service types.
  const accessories = related.filter((relation) => relation.relation_type !== 'upgrade')

  // Counts order lines that share a live order with this product. For product 1, orders holding 1,
  // 2, 3 and 1, 2 give product 2 a count of 2 and product 3 a count of 1.
  const together = new Map<number, number>()
  for (const order of company.orders.rows)
    if (isLive(order) && order.items.some((item) => item.product_id === product.id))
      for (const { product_id } of order.items)
        if (product_id !== product.id) together.set(product_id, (together.get(product_id) ?? 0) + 1)
  const bought_together = [...together]
    .sort(([, a], [, b]) => b - a)
    .slice(0, 4)
    .map(([productId]) => productId)
  const similar = company.products.rows
    .filter((other) => other !== product && other.category === product.category && other.active)
    .slice(0, 4)
    .map((other) => other.id)
  // A product may be in several of these lists; as a key of names it appears once.
  const shown = [...related.map((relation) => relation.target_product_id), ...bought_together, ...similar]
  return {
    accessories: accessories.map(({ target_product_id, compatibility_note }) => ({
      id: target_product_id,
      note: compatibility_note || null,
    })),
    bought_together,
    upgrades: upgrades.map(({ target_product_id, compatibility_note }) => ({
      id: target_product_id,
      benefits: compatibility_note ? [compatibility_note] : [],
    })),
    similar,
    names: Object.fromEntries(shown.map((productId) => [productId, company.products.get(productId).name])),
  }
}
