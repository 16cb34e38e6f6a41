import type { QueryKey, UseQueryOptions } from '@tanstack/react-query'
import { useState } from 'react'
import { useScope } from '../../state/session'
import { useHeld } from '../useHeld'
import { useRead } from './useRead'

/**
 * What an open form is made of: read anew when it opens, and still that of its branch while the user is in another one.
 * `queryOf` gives the query of a branch.
 */
export function useFormRead<Reply, Key extends QueryKey>(
  queryOf: (scope: string) => UseQueryOptions<Reply, Error, Reply, Key>,
  active = true,
) {
  const scope = useScope()
  const [home, setHome] = useState(scope)
  const read = useRead({ ...queryOf(home), enabled: active && scope === home, staleTime: 0 })
  const reply = useHeld(read.data, true)
  // Nothing has been begun with what was never read.
  if (!reply && scope !== home) setHome(scope)
  return { read, reply }
}
