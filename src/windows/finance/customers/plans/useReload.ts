import type { UseQueryResult } from '@tanstack/react-query'
import { useState } from 'react'
import { toast } from '../../../../state/toasts'
import { failureMessage } from '../../../../ui/writes/failures'

/** Reads again what a dialog works on. After a failure the dialog stays as it was. */
export function useReload<Data>(read: UseQueryResult<Data>, onReloaded: (data: Data) => void) {
  const [isReloading, setReloading] = useState(false)
  return {
    isReloading,
    async reload() {
      setReloading(true)
      const { data, error } = await read.refetch()
      setReloading(false)
      if (error) toast.error(failureMessage(error))
      else if (data !== undefined) onReloaded(data)
    },
  }
}
