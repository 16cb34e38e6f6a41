import type { UseQueryResult } from '@tanstack/react-query'
import { failureMessage } from '../writes/failures'

/** What a `DataTable` has to know of the read that its rows come from. */
export const tableRead = (read: UseQueryResult<unknown>) => ({
  loading: read.isLoading,
  fetching: read.isFetching,
  outdated: read.isPlaceholderData,
  error: read.error && failureMessage(read.error),
  onRetry: () => void read.refetch(),
})
