import { queryOptions } from '@tanstack/react-query'
import type { QueryFamily } from '../../../../api/families'
import { pricing } from '../../../../api/kestav/pricing'

export const rulesQuery = queryOptions({
  queryKey: ['pricing', 'rules'],
  queryFn: async () => (await pricing.rules()).rows,
})

export const promotionsQuery = queryOptions({
  queryKey: ['pricing', 'promotions'],
  queryFn: async () => (await pricing.promotions()).rows,
})

export const priceHistoryQuery = queryOptions({
  queryKey: ['pricing', 'history'],
  queryFn: async () => (await pricing.history()).rows,
})

/** What shows sale prices: also the products' list and the till. */
export const PRICE_FAMILIES: readonly QueryFamily[] = ['pricing', 'products', 'pos']
