import { useMemo } from 'react'
import { usePermissionKeys } from '../../navigation/windowAccess'
import type { HrRights } from './hrWords'

/** Whether the user holds one of these rights. The function stays the same while the rights do. */
export function useHrRights(): HrRights {
  const permissions = usePermissionKeys()
  return useMemo<HrRights>(
    () =>
      (...anyOf) =>
        anyOf.some((key) => permissions.includes(key)),
    [permissions],
  )
}
