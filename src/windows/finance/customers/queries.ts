import { queryOptions } from '@tanstack/react-query'
import type { QueryFamily } from '../../../api/families'
import {
  type CustomerListPage,
  type CustomerListQuery,
  customers,
  type StatementDates,
} from '../../../api/kestav/customers'
import { keepWithin } from '../../../api/queryClient'
import { listPage } from '../../../ui/lists/listPage'
import { useRead } from '../../../ui/lists/useRead'

/** What shows an earlier customer's data while another one's loads would be misread. */
const NOTHING_EARLIER = { placeholderData: undefined }
/**
 * Whatever opens reads anew: a colleague may have taken a payment, and a change made on older data would be refused.
 * What a save has just brought is shown at once.
 */
export const READ_ANEW = { staleTime: 1_000 }

export const useCustomerList = (query: CustomerListQuery, active: boolean) =>
  useRead({
    queryKey: ['customers', 'list', query],
    queryFn: () => customers.list(query),
    enabled: active,
    select: listPage<CustomerListPage['items'][number], CustomerListPage>,
  })

export const customerQuery = (id: number) =>
  queryOptions({
    queryKey: ['customers', 'detail', id],
    queryFn: () => customers.detail(id),
    ...READ_ANEW,
    ...NOTHING_EARLIER,
  })

const historyKey = (id: number, kind: string, page: number) => ['customers', 'history', id, kind, page] as const
export const invoicesQuery = (id: number, page: number) =>
  queryOptions({
    queryKey: historyKey(id, 'invoices', page),
    queryFn: () => customers.invoices(id, page),
    ...READ_ANEW,
  })
export const instalmentsQuery = (id: number, page: number) =>
  queryOptions({
    queryKey: historyKey(id, 'installments', page),
    queryFn: () => customers.installments(id, page),
    ...READ_ANEW,
  })
export const receivablesQuery = (id: number, page: number) =>
  queryOptions({
    queryKey: historyKey(id, 'receivables', page),
    queryFn: () => customers.receivables(id, page),
    ...READ_ANEW,
  })

export const transactionsQuery = (id: number, page: number, pageSize: number) =>
  queryOptions({
    queryKey: ['customers', 'transactions', id, page, pageSize, '', ''],
    queryFn: () => customers.transactions(id, page, pageSize),
    ...READ_ANEW,
  })
export function accountHistoryQuery(id: number, page: number, pageSize: number, dates: StatementDates) {
  const place = ['customers', 'account-history', id, dates.date_from ?? '', dates.date_to ?? ''] as const
  return queryOptions({
    queryKey: [...place, page, pageSize],
    queryFn: () => customers.accountHistory(id, page, pageSize, dates),
    ...READ_ANEW,
    // The balances at both ends of another period are none of the chosen one.
    ...keepWithin(...place),
  })
}

export const planKey = (customerId: number, planId: number) => ['customers', 'schedule', customerId, planId] as const
export const planQuery = (customerId: number, planId: number) =>
  queryOptions({
    queryKey: planKey(customerId, planId),
    queryFn: () => customers.schedule(customerId, planId),
    refetchOnWindowFocus: false,
    ...READ_ANEW,
    ...NOTHING_EARLIER,
  })

/** Whatever a command changes, it may also have left a request behind. */
export const afterCommand = (...families: QueryFamily[]): QueryFamily[] => [
  'customers',
  'customer-recovery',
  ...families,
]
