import { queryOptions, skipToken } from '@tanstack/react-query'
import { catalog } from '../../../api/kestav/catalog'

export const catalogSettingsQuery = queryOptions({
  queryKey: ['catalog', 'settings'],
  queryFn: () => catalog.settings(),
  retry: false,
})

export const catalogEntriesQuery = (search: string) =>
  queryOptions({ queryKey: ['catalog', 'entries', search], queryFn: () => catalog.list(search) })

export const catalogEntryQuery = (id: number | null) =>
  queryOptions({
    queryKey: ['catalog', 'entry', id ?? 0],
    queryFn: id === null ? skipToken : async () => (await catalog.get(id)).entry,
    placeholderData: undefined,
  })

export const availabilityRequestsQuery = queryOptions({
  queryKey: ['catalog', 'requests'],
  queryFn: async () => (await catalog.requests()).rows,
})
