import { queryOptions } from '@tanstack/react-query'
import { branches } from '../api/kestav/branches'

/** The company's branches as this user sees them; several windows read the same reply. */
export const branchesMetaQuery = queryOptions({
  queryKey: ['branches', 'meta'],
  queryFn: () => branches.meta(),
  staleTime: 30_000,
})
