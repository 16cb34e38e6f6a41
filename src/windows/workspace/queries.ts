import { queryOptions } from '@tanstack/react-query'
import { orders } from '../../api/kestav/orders'
import { products } from '../../api/kestav/products'
import { workspaceApi } from './workspaceApi'

/** What the home reads. `identity` names the user, the scope he works in and his rights. */
export const workspaceQueries = {
  sales: (identity: string) =>
    queryOptions({ queryKey: ['workspace', 'sales', identity], queryFn: () => workspaceApi.sales() }),
  orders: (identity: string) =>
    queryOptions({ queryKey: ['workspace', 'orders', identity], queryFn: () => orders.counts({}) }),
  /** How many products run low or are out; the shell's stock alerts share the reply. */
  stock: (identity: string) =>
    queryOptions({
      queryKey: ['workspace', 'stock', identity],
      queryFn: async () => (await products.list({ page: 1, pageSize: 1, search: '' })).stats,
    }),
  receivables: (identity: string) =>
    queryOptions({ queryKey: ['workspace', 'receivables', identity], queryFn: () => workspaceApi.receivables() }),
  shipping: (identity: string) =>
    queryOptions({ queryKey: ['workspace', 'shipping', identity], queryFn: () => workspaceApi.shipping() }),
  /** One page of the log: the rows older than `before`, the newest for 0. */
  activity: (identity: string, before = 0) =>
    queryOptions({
      queryKey: ['workspace', 'activity', identity, before],
      queryFn: () => workspaceApi.activity(before),
    }),
}

export const HOME_REFRESH_MS = 60_000
