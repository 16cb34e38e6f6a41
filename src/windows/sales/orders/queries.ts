import { queryOptions, skipToken } from '@tanstack/react-query'
import { type OrderApiFilters, type OrderListRequest, orders } from '../../../api/kestav/orders'
import { refreshWhile } from '../../../api/queryClient'
import { useRead } from '../../../ui/lists/useRead'

const ORDERS_REFRESH_MS = 20_000
const LOOKUPS_STALE_MS = 5 * 60_000

export const orderQueryKeys = {
  all: ['orders'] as const,
  lists: ['orders', 'list'] as const,
  list: (request: OrderListRequest) => ['orders', 'list', request] as const,
  counts: (filters: OrderApiFilters) => ['orders', 'counts', filters] as const,
  lookups: ['orders', 'lookups'] as const,
  details: (id: number | null) => ['orders', 'details', id ?? 0] as const,
  history: (id: number | null) => ['orders', 'history', id ?? 0] as const,
}

export const orderLookupsQuery = queryOptions({
  queryKey: orderQueryKeys.lookups,
  queryFn: () => orders.lookups(),
  staleTime: LOOKUPS_STALE_MS,
})

export const useOrdersList = (request: OrderListRequest, active: boolean) =>
  useRead({
    queryKey: orderQueryKeys.list(request),
    queryFn: () => orders.list(request),
    ...refreshWhile(active, ORDERS_REFRESH_MS),
  })

export const useOrderCounts = (filters: OrderApiFilters, active: boolean) =>
  useRead({
    queryKey: orderQueryKeys.counts(filters),
    queryFn: () => orders.counts(filters),
    ...refreshWhile(active, ORDERS_REFRESH_MS),
  })

export const useOrderLookups = () => useRead(orderLookupsQuery)

/** Shows nothing of an earlier order while another loads. */
export const useOrderDetails = (id: number | null) =>
  useRead({
    queryKey: orderQueryKeys.details(id),
    queryFn: id === null ? skipToken : () => orders.details(id),
    placeholderData: undefined,
  })

export const useOrderHistory = (id: number | null, enabled: boolean) =>
  useRead({
    queryKey: orderQueryKeys.history(id),
    queryFn: enabled && id !== null ? () => orders.history(id) : skipToken,
    placeholderData: undefined,
  })
