import { queryOptions } from '@tanstack/react-query'
import { finance, type JournalPage, type LoanPage, type VoucherPage } from '../../api/kestav/finance'
import { useScope } from '../../state/session'
import { pageCount } from '../../ui/lists/usePageInRange'
import { useRead } from '../../ui/lists/useRead'
import type { FinanceSelection } from './financeRecords'

/** As the server is asked with it; an empty text means all. */
type FinanceFilters = {
  q: string
  status: string
  date_from: string
  date_to: string
  treasury_account_id: string
  kind: string
  page: number
  page_size: number
}

const tablePage = (reply: VoucherPage | LoanPage) => ({
  page: reply.page,
  total: reply.total,
  total_pages: pageCount(reply.total, reply.page_size),
})

/** Accounts, balances and rights. Money is never taken from the boxes of the branch that was left. */
export const financeMetaQuery = (scope: string) =>
  queryOptions({ queryKey: ['finance', 'meta', scope], queryFn: finance.meta, placeholderData: undefined })

/** Reads run while the window is active, and keep what they had meanwhile. */
export const useFinanceMeta = (enabled: boolean) => useRead({ ...financeMetaQuery(useScope()), enabled })

export const useVouchers = (filters: FinanceFilters, enabled: boolean) =>
  useRead({
    queryKey: ['finance', 'vouchers', filters],
    queryFn: () => finance.vouchers(filters),
    enabled,
    select: (reply: VoucherPage) => ({ ...tablePage(reply), rows: reply.items, stats: reply.stats }),
  })

export const useLoans = (filters: FinanceFilters, enabled: boolean) =>
  useRead({
    queryKey: ['finance', 'loans', filters],
    queryFn: () => finance.loans(filters),
    enabled,
    select: (reply: LoanPage) => ({ ...tablePage(reply), rows: reply.items, stats: reply.stats }),
  })

export const useJournal = (filters: FinanceFilters, enabled: boolean) =>
  useRead({
    queryKey: ['finance', 'journal', filters],
    queryFn: () => finance.journal(filters),
    enabled,
    select: (reply: JournalPage) => ({
      ...reply,
      page: filters.page,
      total_pages: pageCount(reply.total, filters.page_size),
    }),
  })

/** The figures of another period are none of the chosen one. */
export const trialQuery = (date_from: string, date_to: string) =>
  queryOptions({
    queryKey: ['finance', 'trial', date_from, date_to],
    queryFn: () => finance.trial({ date_from, date_to }),
    placeholderData: undefined,
  })

export const useFinanceNotices = (enabled: boolean) =>
  useRead({ queryKey: ['finance', 'notices'], queryFn: finance.notices, enabled })

/** Another record never stands in for the one that loads. */
export const recordQuery = <Type extends FinanceSelection['type'], Found>(
  type: Type,
  id: number,
  read: (id: number) => Promise<Found>,
) =>
  queryOptions({
    queryKey: ['finance', 'detail', { type, id }],
    queryFn: () => read(id),
    placeholderData: undefined,
  })
