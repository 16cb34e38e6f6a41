import { z } from 'zod'
import { countInt, positiveInt, unwrapSuccessData } from './schemas'

/** What a place inside a branch is for. */
const STORAGE_PLACE_KINDS = ['main', 'storage', 'sales', 'damaged', 'returns'] as const
export type StoragePlaceKind = (typeof STORAGE_PLACE_KINDS)[number]

export const storagePlace = z.object({
  id: z.int().nullable(),
  key: z.string(),
  branch_id: positiveInt,
  branch_name: z.string(),
  code: z.string(),
  name: z.string(),
  kind: z.enum(STORAGE_PLACE_KINDS),
  is_active: z.boolean(),
  /** Sent back when the place is edited. */
  revision: z.string().nullable(),
})
export type StoragePlace = z.infer<typeof storagePlace>

/** One product option at one place. */
export const storageBalance = z.object({
  product_id: positiveInt,
  variant_name: z.string(),
  location_id: z.int().nullable(),
  quantity: z.int(),
  available: countInt,
  /** What may be moved now. */
  movable: countInt,
  basis_valid: z.boolean(),
  cost: z.int().nullable(),
  revision: z.string(),
})

export const storageTransfer = z.object({
  id: positiveInt,
  number: z.string(),
  branch_id: positiveInt,
  branch_name: z.string(),
  from_location_id: z.int().nullable(),
  to_location_id: z.int().nullable(),
  from_name: z.string(),
  to_name: z.string(),
  product_id: positiveInt,
  product_name: z.string(),
  sku: z.string(),
  image_url: z.string(),
  variant_name: z.string(),
  quantity: positiveInt,
  reason: z.string(),
  status: z.enum(['draft', 'sent', 'received', 'cancelled']),
  /** Sent back with a phase. */
  revision: z.string(),
  created_at: z.string(),
  cost: z.int().nullable(),
  can_send: z.boolean().optional(),
  can_receive: z.boolean().optional(),
  can_cancel: z.boolean().optional(),
  /** The balance of the place that gives, as it is now. */
  source: storageBalance.nullish(),
  layers: z
    .array(
      z.object({
        sequence: z.int(),
        quantity: positiveInt,
        unit_cost: countInt,
        original_created_at: z.string().nullable(),
      }),
    )
    .optional(),
})
export type StorageTransfer = z.infer<typeof storageTransfer>

const storageCommandResult = z.discriminatedUnion('type', [
  z.object({ id: positiveInt, type: z.literal('storage_location'), location: storagePlace }),
  z.object({ id: positiveInt, type: z.literal('storage_transfer'), document: storageTransfer }),
])
export type StorageCommandResult = z.infer<typeof storageCommandResult>

export const storageCommandReply = unwrapSuccessData(storageCommandResult)
