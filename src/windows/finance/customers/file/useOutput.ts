import { useState } from 'react'
import { toast } from '../../../../state/toasts'
import { failureMessage } from '../../../../ui/writes/failures'

/** Prints or saves something; says why when that fails. */
export function useOutput() {
  const [isRunning, setRunning] = useState(false)
  return {
    isRunning,
    async run(output: () => Promise<unknown>) {
      setRunning(true)
      try {
        await output()
      } catch (error) {
        toast.error(failureMessage(error))
      } finally {
        setRunning(false)
      }
    },
  }
}
