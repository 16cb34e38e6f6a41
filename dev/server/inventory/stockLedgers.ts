/*
 * Gives branches and wholesale warehouses one shared shape, so that stock can be read and changed
 * without the caller knowing which of the two holds it. A ledger kind is checked by expectLedger,
 * a key is turned into a Location by locationOf, and that Location goes to quantityIn or
 * changeStock. Both split on warehouse_id: null leads to the branch stock of the product option, a
 * number to the map that warehousesOf keeps for the company. That map is changed in place and must
 * stay in step with the list of movements beside it.
 */
import { type Company, partOf } from '../company/company'
import { moveStock, optionQuantity } from '../company/products'
import type { Product, ProductOption } from '../company/records'
import { Table } from '../company/tables'
import { timestamp } from '../company/time'
import type { Call } from '../http/call'
import { conflict, forbidden, notFound } from '../http/refusal'

/** Whose stock: the branches' own, or that of the wholesale warehouses, which the books don't value. */
export type LedgerKind = 'branch' | 'warehouse'

/** A branch or a warehouse: a place that can give and take stock. */
export interface Location {
  key: string
  branch_id: number
  warehouse_id: number | null
  name: string
  branch_name: string
}

interface Warehouse {
  id: number
  branch_id: number
  name: string
  code: string
  kind: 'main' | 'damaged' | 'returns'
}

export interface WarehouseMovement {
  id: number
  warehouse_id: number
  product_id: number
  quantity: number
  before: number
  after: number
  operation: string
  created_at: string
  note: string
  document: 'transfers' | 'writeoffs' | null
  document_id: number | null
}

export const warehousesOf = partOf((company) => {
  const warehouses = new Table<Warehouse>()
  const main = warehouses.add({ branch_id: 4, name: 'مخزن الجملة الرئيسي', code: 'WH-1', kind: 'main' })
  warehouses.add({ branch_id: 4, name: 'مخزن التالف', code: 'WH-2', kind: 'damaged' })
  /** Pieces by warehouse and option. */
  const stock = new Map<string, number>()
  // Options of one product start with the same count, between 20 and 199. Product id 5 gives 185 %
  // 180 = 5, so 25 pieces. Only the main warehouse is filled; the damaged one starts without
  // entries.
  for (const { id, options } of company.products.rows.slice(0, 300))
    for (const option of options) stock.set(`${main.id} ${option.id}`, 20 + ((id * 37) % 180))
  return { warehouses, stock, movements: [] as WarehouseMovement[] }
})

export function mayUseWarehouses(call: Call) {
  return call.company.business_type === 'wholesale' && call.can('wholesale_warehouses')
}

/**
 * Narrows a word from the request to a ledger kind. An unknown word is not found, while a
 * warehouse asked for without the right is forbidden.
 */
export function expectLedger(call: Call, kind: string): LedgerKind {
  if (kind !== 'branch' && kind !== 'warehouse') throw notFound()
  if (kind === 'warehouse' && !mayUseWarehouses(call)) throw forbidden()
  return kind
}

/**
 * The prefix in the key keeps branch 4 and warehouse 4 apart. Inactive branches are left out, so
 * locationOf refuses their keys too.
 */
export function locationsOf(company: Company, ledger: LedgerKind): Location[] {
  if (ledger === 'branch')
    return company.branches.rows
      .filter((branch) => branch.is_active)
      .map(({ id, name }) => ({ key: `branch:${id}`, branch_id: id, warehouse_id: null, name, branch_name: name }))
  return warehousesOf(company).warehouses.rows.map(({ id, branch_id, name }) => ({
    key: `warehouse:${id}`,
    branch_id,
    warehouse_id: id,
    name,
    branch_name: company.branches.get(branch_id).name,
  }))
}

export function locationOf(company: Company, ledger: LedgerKind, key: string): Location {
  const location = locationsOf(company, ledger).find((location) => location.key === key)
  if (!location) throw notFound('موقع المخزون غير موجود.')
  return location
}

export function quantityIn(company: Company, { branch_id, warehouse_id }: Location, option: ProductOption) {
  if (warehouse_id === null) return optionQuantity(option, branch_id)
  // An option that was never put into this warehouse has no entry and counts as 0.
  return warehousesOf(company).stock.get(`${warehouse_id} ${option.id}`) ?? 0
}

interface StockStep {
  location: Location
  product: Product
  option: ProductOption
  change: number
  type: 'transfer' | 'writeoff' | 'audit'
  description: string
  user_id: number
  document: { kind: 'transfers' | 'writeoffs' | 'audits'; id: number }
}

/**
 * Branch movements know these documents under other names than the stock steps do.
 */
const BRANCH_DOCUMENTS = { transfers: 'stock_transfer', writeoffs: 'writeoff', audits: 'inventory_count' }

export function changeStock(company: Company, { location, option, document, ...step }: StockStep) {
  const { warehouse_id } = location
  if (warehouse_id === null) {
    moveStock(company, {
      ...step,
      option: option.name,
      branch_id: location.branch_id,
      document: { kind: BRANCH_DOCUMENTS[document.kind], id: document.id },
    })
    return
  }
  const { stock, movements } = warehousesOf(company)
  const before = quantityIn(company, location, option)
  const after = before + step.change
  // Refused before anything is written: with 25 pieces and a change of -30, neither the map nor
  // the movements are touched.
  if (after < 0) throw conflict(`الكمية المتوفرة من ${step.product.name} لا تكفي.`)
  stock.set(`${warehouse_id} ${option.id}`, after)
  // Ids follow the length of the list, so they stay unique only while movements are appended and
  // not removed. An audit leaves both document fields null, because a warehouse movement can point
  // only to a transfer or a write-off.
  movements.push({
    id: movements.length + 1,
    warehouse_id,
    product_id: step.product.id,
    quantity: step.change,
    before,
    after,
    operation: step.type,
    created_at: timestamp(company.now()),
    note: step.description,
    document: document.kind === 'audits' ? null : document.kind,
    document_id: document.kind === 'audits' ? null : document.id,
  })
}
