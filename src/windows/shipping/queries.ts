import { queryOptions } from '@tanstack/react-query'
import {
  type ManifestDetail,
  type ManifestFilter,
  type ReceiptFilter,
  type ReturnState,
  type SettlementRequest,
  type ShippingParty,
  shipping,
} from '../../api/kestav/shipping'
import { useCommand } from '../../ui/writes/useCommand'

const META_STALE_MS = 60_000

export const manifestKey = (id: number) => ['shipping', 'manifest', id] as const

export const shippingQueries = {
  meta: queryOptions({
    queryKey: ['shipping', 'meta'],
    queryFn: () => shipping.meta(),
    staleTime: META_STALE_MS,
  }),
  overview: queryOptions({ queryKey: ['shipping', 'overview'], queryFn: () => shipping.overview() }),
  carriers: queryOptions({ queryKey: ['shipping', 'carriers'], queryFn: async () => (await shipping.carriers()).rows }),
  agents: queryOptions({ queryKey: ['shipping', 'agents'], queryFn: async () => (await shipping.agents()).rows }),
  manifests: (filter: ManifestFilter) =>
    queryOptions({
      queryKey: ['shipping', 'manifests', filter],
      queryFn: async () => (await shipping.manifests(filter)).rows,
    }),
  receipts: (party: Omit<ReceiptFilter, 'search'> | null, search: string) =>
    queryOptions({
      queryKey: ['shipping', 'receipts', party, search],
      queryFn: async () => (await shipping.receipts({ ...party, search })).rows,
    }),
  statement: (owner: ShippingParty, id: number) =>
    queryOptions({
      queryKey: ['shipping', owner, id, 'statement'],
      queryFn: () => shipping.statement(owner, id),
      placeholderData: undefined,
    }),
  returns: (state: ReturnState, search: string) =>
    queryOptions({ queryKey: ['shipping', 'returns', state, search], queryFn: () => shipping.returns(state, search) }),
  overdue: (days: number) =>
    queryOptions({
      queryKey: ['shipping', 'overdue', days],
      queryFn: () => shipping.overdue(days),
      placeholderData: undefined,
    }),
}

type NewSettlement = {
  record: string
  success: (number: string) => string
  onSaved: (manifestId: number) => void
  onFailed?: (error: unknown) => void
}

export const useCreateSettlement = ({ record, success, onSaved, onFailed }: NewSettlement) =>
  useCommand<SettlementRequest, ManifestDetail>('unkeyed', {
    record: `settlements/${record}`,
    send: async ({ body }) => (await shipping.createSettlement(body)).manifest,
    success: (_request, { number }) => success(number),
    onSaved: ({ id }) => onSaved(id),
    onFailed,
    refreshes: ['shipping'],
    endsRefreshed: true,
  })
