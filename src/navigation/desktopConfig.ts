import { queryOptions, useQuery } from '@tanstack/react-query'
import { config } from '../api/kestav/config'
import { configQueryKey } from '../api/queryClient'

/** The host's settings as the page may see them; they change only through the page itself. */
export const configQuery = queryOptions({
  queryKey: configQueryKey,
  queryFn: () => config.get(),
  staleTime: Number.POSITIVE_INFINITY,
})

export const useServerUrl = (): string | null => useQuery(configQuery).data?.serverUrl ?? null
