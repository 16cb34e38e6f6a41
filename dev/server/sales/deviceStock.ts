import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { reserveStockSchema } from '../../../shared/stock'
import { type Company, partOf } from '../company/company'
import { sum } from '../company/lists'
import { moveStock, optionOf, optionQuantity } from '../company/products'
import type { Product } from '../company/records'
import type { Call } from '../http/call'
import { id, key } from '../http/input'
import { conflict } from '../http/refusal'
import type { Access, Group } from '../http/router'
import { salePrice } from '../products/products'

const seller: Access = ['view_pos', 'can_manage_suppliers']

/** Stock that is set aside for one device, which may sell it without the server. */
export const deviceStock: Group = {
  success: {
    'POST /api/v1/desktop/stock/reserve': [seller, reserve],
    'POST /api/v1/desktop/stock/return': [seller, giveBack],
    'GET /api/v1/desktop/stock/device': [seller, deviceView],
  },
}

/** What a device got of one product and option. It has left the branch, but the company still owns the rest of it. */
interface Allocation {
  id: string
  device_id: string
  grant_id: string
  user_id: number
  branch_id: number
  product_id: number
  option: string
  quantity: number
  used: number
  returned: number
}
export const allocationsOf = partOf(() => new Map<string, Allocation>())
const leftOf = ({ quantity, used, returned }: Allocation) => quantity - used - returned

/** What lies set aside, at what it cost. */
export const valueSetAside = (company: Company) =>
  sum([...allocationsOf(company).values()], (row) => leftOf(row) * company.products.get(row.product_id).buy_price)

/** Part of a device's stock, as the device names it. */
export const stockParts = z.array(z.object({ id: key, qty: z.int().min(1) })).max(1_000)
type StockParts = z.infer<typeof stockParts>

function reserve(call: Call) {
  const { company, user } = call
  const body = call.read(z.object({ id: key, device_id: key, branch_id: id, items: reserveStockSchema }))
  const { id: grant_id, device_id, items } = body
  return call.once(grant_id, body, () => {
    const branch_id = call.branchFor(body.branch_id)
    const wanted = items.map(({ product_id, qty, variant_color }) => {
      // Any refusal has to be a 409: only that lets the device ask for something else.
      const product = company.products.find(product_id)
      if (!product) throw conflict('أحد المنتجات غير موجود.')
      const option = optionOf(product, variant_color)
      if (optionQuantity(option, branch_id) < qty) throw conflict(`الكمية المتوفرة من ${product.name} لا تكفي.`)
      return { product, option, quantity: qty }
    })
    const allocations = wanted.map(({ product, option, quantity }) => {
      move(call, product, option.name, branch_id, -quantity)
      const row = {
        id: randomUUID() as string,
        device_id,
        grant_id,
        user_id: user.id,
        branch_id,
        product_id: product.id,
      }
      allocationsOf(company).set(row.id, { ...row, option: option.name, quantity, used: 0, returned: 0 })
      return {
        id: row.id,
        product_id: product.id,
        name: product.name,
        variant_color: option.name,
        quantity,
        sale_price: salePrice(product, option),
      }
    })
    return { id: grant_id, device_id, employee_id: user.id, branch_id, allocations }
  })
}

function move(call: Call, product: Product, option: string, branch_id: number, change: number) {
  const description = change < 0 ? 'حجز لحصة جهاز' : 'إعادة من حصة جهاز'
  moveStock(call.company, { product, option, branch_id, change, type: 'transfer', description, user_id: call.user.id })
}

/** The allocations behind the parts, unless the device does not hold so much. */
function partsOf({ company }: Call, device_id: string, parts: StockParts) {
  return parts.map(({ id, qty }) => {
    const row = allocationsOf(company).get(id)
    if (row?.device_id !== device_id || leftOf(row) < qty) throw conflict('الكمية غير موجودة في حصة هذا الجهاز.')
    return { row, qty }
  })
}

function giveBack(call: Call) {
  const body = call.read(z.object({ id: key, device_id: key, branch_id: id, parts: stockParts.min(1) }))
  return call.once(body.id, body, () => {
    for (const { row, qty } of partsOf(call, body.device_id, body.parts)) {
      row.returned += qty
      move(call, call.company.products.get(row.product_id), row.option, row.branch_id, qty)
    }
    return { id: body.id }
  })
}

/** What the user got in his branch: the device keeps each one's goods apart, and takes over what it is shown here. */
function deviceView({ company, query, user, branchId }: Call) {
  const own = [...allocationsOf(company).values()].filter(
    (row) => row.device_id === query.text('device_id') && row.user_id === user.id && row.branch_id === branchId,
  )
  return {
    allocations: own.map(({ device_id, user_id, branch_id, option, ...row }) => ({
      ...row,
      name: company.products.get(row.product_id).name,
      color: option,
    })),
  }
}

type Goods = { product_id: number; qty: number; variant_color?: string | undefined }[]

/**
 * Refuses parts that are not exactly the goods that a device has sold. Gives what brings them into the branch's stock,
 * from where the sale takes them.
 */
export function soldFromDevice(call: Call, device_id: string, items: Goods, parts: StockParts): () => void {
  const found = partsOf(call, device_id, parts)
  const totals = new Map<string, number>()
  const count = (productId: number, option: string, change: number) => {
    const goods = `${productId} ${option}`
    totals.set(goods, (totals.get(goods) ?? 0) + change)
  }
  for (const { product_id, qty, variant_color = '' } of items) count(product_id, variant_color.trim(), qty)
  for (const { row, qty } of found) count(row.product_id, row.option, -qty)
  if ([...totals.values()].some(Boolean)) throw conflict('حصة الجهاز لا تطابق أصناف البيع.')
  return () => {
    for (const { row, qty } of found) {
      row.used += qty
      move(call, call.company.products.get(row.product_id), row.option, row.branch_id, qty)
    }
  }
}
