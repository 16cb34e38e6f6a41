import { z } from 'zod'

/** What the user asks to have set aside for this device. */
export const reserveStockSchema = z
  .array(
    z.strictObject({
      product_id: z.int().min(1),
      qty: z.int().min(1).max(2_147_483_647),
      variant_color: z.string().trim().max(80).optional(),
    }),
  )
  .min(1)
  .max(100)
export type ReserveStockItem = z.infer<typeof reserveStockSchema>[number]
