import type { UseQueryResult } from '@tanstack/react-query'
import { failureMessage } from './failures'
import { useLastFailure } from './useLastFailure'

/** What a `DataTable` has to know of the read that its rows come from. */
export function useTableRead(read: UseQueryResult<unknown>) {
  const failure = useLastFailure(read)
  return {
    loading: read.isLoading && !failure,
    fetching: read.isFetching,
    outdated: read.isPlaceholderData,
    error: failure && failureMessage(failure),
    onRetry: () => void read.refetch(),
  }
}
