import { queryOptions } from '@tanstack/react-query'
import { pos } from '../../api/kestav/pos'

/** The cash boxes and bank accounts that can receive a payment. */
export const paymentAccountsQuery = queryOptions({
  queryKey: ['pos', 'accounts'],
  queryFn: () => pos.paymentAccounts(),
  staleTime: 60_000,
})
