import { customers } from '../../../../api/kestav/customers'
import { SessionStore, sessionFingerprint } from '../../../../state/session'
import { useRead } from '../../../../ui/lists/useRead'
import { OwnCommandsStore } from '../useCustomerCommand'

const POLL_MS = 5_000

/** Requests that another run of the application, or a form that was closed, has left without a known end. */
export function useSavedRequests(active: boolean) {
  const identity = SessionStore((s) => sessionFingerprint(s.session))
  const own = OwnCommandsStore((s) => s.keys)
  const read = useRead({
    queryKey: ['customer-recovery', identity],
    queryFn: customers.savedCommands,
    enabled: active,
    refetchInterval: active && POLL_MS,
    staleTime: 0,
    placeholderData: undefined,
  })
  return { read, items: (read.data?.items ?? []).filter(({ key }) => !own.includes(key)) }
}
