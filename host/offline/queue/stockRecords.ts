import { z } from 'zod'
import { uuidSchema } from '../../../shared/ipc'
import type { ReserveStockItem } from '../../../shared/stock'
import { Refusal } from '../../basics/refusal'

const MAX_QUANTITY = 2_147_483_647
/** As many as the server takes in one request, and more than any sale draws on. */
export const MOST_PARTS = 1_000

/** Quantities out of the device's allocations. */
export const partsSchema = z
  .array(z.object({ id: uuidSchema, qty: z.int().min(1) }))
  .min(1)
  .max(MOST_PARTS)
export type StockPart = z.infer<typeof partsSchema>[number]

export const requestSchema = z.object({
  id: uuidSchema,
  device_id: uuidSchema,
  branch_id: z.int(),
  items: z.array(z.object({ product_id: z.int(), qty: z.int(), variant_color: z.string().optional() })).optional(),
  parts: partsSchema.optional(),
})
export type StockRequest = z.infer<typeof requestSchema>

const positive = z.int().min(1)
export const grantSchema = z.object({
  success: z.literal(true),
  id: uuidSchema,
  device_id: uuidSchema,
  employee_id: positive,
  branch_id: positive,
  allocations: z
    .array(
      z.object({
        id: uuidSchema,
        product_id: positive,
        name: z.string().min(1),
        variant_color: z.string().max(80),
        quantity: positive.max(MAX_QUANTITY),
        sale_price: z.int().min(0),
      }),
    )
    .min(1)
    .max(100),
})
type StockGrant = z.infer<typeof grantSchema>
export const returnSchema = z.object({ success: z.literal(true), id: uuidSchema })

const count = z.int().min(0)
/** The device's own may be overdrawn: what it has sold, another one with the same backup may have given back. */
export const allocationSchema = z.object({
  id: uuidSchema,
  grant_id: uuidSchema,
  product_id: positive,
  name: z.string(),
  color: z.string(),
  quantity: count,
  used: count,
  returned: count,
})
export const deviceViewSchema = z.object({
  success: z.literal(true),
  allocations: z.array(allocationSchema.refine(({ quantity, used, returned }) => used + returned <= quantity)),
})

export const goodsKey = (productId: number, color = '') => `${productId}:${color}`

/** One line for each product and colour: the server grants them so. */
export function mergeItems(items: ReserveStockItem[]): ReserveStockItem[] {
  const merged = new Map<string, ReserveStockItem>()
  for (const item of items) {
    const key = goodsKey(item.product_id, item.variant_color)
    const qty = item.qty + (merged.get(key)?.qty ?? 0)
    if (qty > MAX_QUANTITY) throw new Refusal('الكمية المطلوبة أكبر من الحد المسموح.')
    merged.set(key, { ...item, qty })
  }
  return [...merged.values()]
}

/** Whether the grant holds what was asked for, no more and no less, in one allocation each. */
export function isExactly({ allocations }: StockGrant, items: ReserveStockItem[]): boolean {
  const asked = new Map(items.map((item) => [goodsKey(item.product_id, item.variant_color), item.qty]))
  const granted = new Map(allocations.map((row) => [goodsKey(row.product_id, row.variant_color), row.quantity]))
  const isOneEach = asked.size === items.length && granted.size === allocations.length && granted.size === asked.size
  return isOneEach && [...granted].every(([key, quantity]) => asked.get(key) === quantity)
}
