import { useMutation, useQueryClient } from '@tanstack/react-query'
import { useEffect, useRef } from 'react'
import type { QueryFamily } from '../../api/families'
import { toast } from '../../state/toasts'
import { failureMessage } from '../../ui/failures'

/** A voucher pays invoices, purchases and the accounts of both sides. */
const MONEY_MOVED: readonly QueryFamily[] = ['finance', 'customers', 'suppliers', 'purchases', 'orders', 'reports']

type FinanceWrite<Variables, Result> = {
  send: (variables: Variables) => Promise<Result>
  /** Whatever has become of the form. */
  report: (result: Result) => void
  /** Only while the form is still there: it may have been closed, and another opened. */
  onSaved?: (result: Result) => void
  onFailed?: (error: unknown) => void
}

/**
 * A finance command whose form shows the failure. Closing the form doesn't stop the command: how it ended is said in any
 * case.
 */
export function useFinanceWrite<Variables = void, Result = unknown>(write: FinanceWrite<Variables, Result>) {
  const client = useQueryClient()
  const isShown = useRef(false)
  useEffect(() => {
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])
  return useMutation({
    mutationFn: write.send,
    onSuccess: (result) => {
      if (isShown.current) write.onSaved?.(result)
      write.report(result)
    },
    onError: (error) => {
      if (isShown.current) write.onFailed?.(error)
      else toast.error(failureMessage(error))
    },
    // After a failure, too: the server may have carried it out, or have refused it because the record has changed.
    onSettled: () => {
      for (const family of MONEY_MOVED) void client.invalidateQueries({ queryKey: [family] })
    },
  })
}
