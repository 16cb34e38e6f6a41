import { z } from 'zod'
import { stockStorageCommand } from '../stockCommands'
import { get } from './calls'
import { itemsPage, positiveInt, unwrapSuccessData } from './schemas'
import { type StoragePlaceKind, storageBalance, storagePlace, storageTransfer } from './storageRecords'

const storageMeta = z.object({ places: z.array(storagePlace), can_edit: z.boolean(), show_cost: z.boolean() })
export type StorageMeta = z.infer<typeof storageMeta>

const storageStockRow = storageBalance.extend({
  id: positiveInt,
  name: z.string(),
  sku: z.string(),
  barcode: z.string(),
  image_url: z.string(),
  model: z.string(),
  variant_id: z.int().nullable(),
  unit: z.string(),
})
export type StorageStockRow = z.infer<typeof storageStockRow>

const storageStockPage = itemsPage(storageStockRow)
const storageTransferPage = itemsPage(storageTransfer).omit({ page_size: true })

type StorageLocationRequest = {
  operation_id: string
  branch_id: number
  code: string
  name: string
  kind: StoragePlaceKind
  is_active: boolean
  /** The edited place's. */
  revision?: string | null
}
type StorageTransferRequest = {
  operation_id: string
  branch_id: number
  product_id: number
  variant_name: string
  quantity: number
  from_location_id: number | null
  to_location_id: number | null
  reason: string
}
export type StoragePhase = 'send' | 'receive' | 'cancel'
type StoragePhaseRequest = {
  operation_id: string
  branch_id: number
  revision: string
  /** Sending only: the revision of the document's source balance. */
  source_revision?: string
}

const BASE = '/api/v1/desktop/stock-operations/storage'

/** The places inside a branch, what lies in them, and the transfers between them. */
export const stockStorageApi = {
  meta: () => get(`${BASE}/meta`, unwrapSuccessData(storageMeta)),

  stocks: (branchId: number, placeId: number | null, page = 1, search = '', pageSize = 25) =>
    get(`${BASE}/stocks`, unwrapSuccessData(storageStockPage), {
      branch_id: branchId,
      location_id: placeId ?? undefined,
      page,
      page_size: pageSize,
      q: search,
    }),

  transfers: (branchId: number, page = 1, pageSize = 25) =>
    get(`${BASE}/transfers`, unwrapSuccessData(storageTransferPage), {
      branch_id: branchId,
      page,
      page_size: pageSize,
    }),

  document: (id: number) => get(`${BASE}/transfers/${id}`, unwrapSuccessData(storageTransfer)),

  item: (branchId: number, productId: number, variantName: string, placeId: number | null) =>
    get(`${BASE}/item`, unwrapSuccessData(storageBalance), {
      branch_id: branchId,
      product_id: productId,
      variant_name: variantName,
      location_id: placeId ?? undefined,
    }),

  createLocation: (request: StorageLocationRequest) => stockStorageCommand('/locations', request),
  updateLocation: (id: number, request: StorageLocationRequest) => stockStorageCommand(`/locations/${id}`, request),
  createTransfer: (request: StorageTransferRequest) => stockStorageCommand('/transfers', request),
  transferPhase: (id: number, phase: StoragePhase, request: StoragePhaseRequest) =>
    stockStorageCommand(`/transfers/${id}/${phase}`, request),
}
