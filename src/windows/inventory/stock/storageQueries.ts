import { skipToken } from '@tanstack/react-query'
import type { QueryFamily } from '../../../api/families'
import { stockStorageApi } from '../../../api/kestav/stockStorage'
import type { StoragePlace } from '../../../api/kestav/storageRecords'
import { listPage } from '../../../ui/lists/listPage'
import { useRead } from '../../../ui/lists/useRead'

export const storageKey = (scope: string, ...part: unknown[]): [QueryFamily, ...unknown[]] => [
  'storage-locations',
  scope,
  ...part,
]

export const useStorageMeta = (scope: string, active: boolean) =>
  useRead({ queryKey: storageKey(scope, 'meta'), queryFn: stockStorageApi.meta, enabled: active })

type Page = { page: number; pageSize: number }

export const useStorageBalances = (
  scope: string,
  { key, branch_id, id }: StoragePlace,
  { page, pageSize, search }: Page & { search: string },
  active: boolean,
) =>
  useRead({
    queryKey: storageKey(scope, 'stocks', key, page, pageSize, search),
    queryFn: async () => listPage(await stockStorageApi.stocks(branch_id, id, page, search, pageSize)),
    enabled: active,
  })

export const useStorageTransfers = (scope: string, branchId: number, { page, pageSize }: Page, active: boolean) =>
  useRead({
    queryKey: storageKey(scope, 'transfers', branchId, page, pageSize),
    queryFn: async () => {
      const reply = await stockStorageApi.transfers(branchId, page, pageSize)
      return listPage({ ...reply, page_size: pageSize })
    },
    enabled: active,
  })

/** Shows nothing of another transfer while this one loads. */
export const useStorageTransfer = (scope: string, id: number | null, active: boolean) =>
  useRead({
    queryKey: storageKey(scope, 'document', id),
    queryFn: id === null ? skipToken : () => stockStorageApi.document(id),
    enabled: active,
    placeholderData: undefined,
  })
