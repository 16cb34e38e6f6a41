import { useMutation, useQueryClient } from '@tanstack/react-query'
import { isOnline } from '../state/connection'
import { toast } from '../state/toasts'
import { KestavApiError, toApiError } from './errors'

type Write<Argument, Result> = {
  send: (argument: Argument) => Promise<Result>
  /** The toast of a success; none when the screen shows the result itself. */
  success?: string | ((argument: Argument, result: Result) => string)
  /** The families of the reply cache that the write touches: the first element of their keys. */
  refreshes: readonly string[]
  /** What to say while the server is out of reach; nothing is sent then. False sends anyway: the host keeps the write. */
  offline?: string | false
  /** Inline: the form shows `error` beside its fields. */
  failure?: 'toast' | 'inline'
}

/** A write as most screens need it: refused without the server, its outcome said, the touched data fetched again. */
export function useWrite<Argument = void, Result = unknown>({
  send,
  success,
  refreshes,
  offline = 'لا يمكن التعديل بدون اتصال بـ KESTAV.',
  failure = 'toast',
}: Write<Argument, Result>) {
  const cache = useQueryClient()
  return useMutation<Result, Error, Argument>({
    mutationFn: async (argument) => {
      if (offline !== false && !isOnline()) throw new KestavApiError('network', { message: offline })
      return send(argument)
    },
    onSuccess: (result, argument) => {
      for (const family of refreshes) void cache.invalidateQueries({ queryKey: [family] })
      if (success) toast.success(typeof success === 'string' ? success : success(argument, result))
    },
    onError: (error) => {
      if (failure === 'toast') toast.error(toApiError(error).message)
    },
  })
}
