import { CancelledError, type QueryClient, type QueryKey } from '@tanstack/react-query'
import { toast } from '../../state/toasts'
import { failureMessage } from './failures'

/** For a button that reads again: silence after it would say that what is shown is up to date. */
export function refreshByHand(client: QueryClient, queryKey: QueryKey): void {
  client.invalidateQueries({ queryKey }, { throwOnError: true }).catch((error) => {
    if (!(error instanceof CancelledError)) toast.error(failureMessage(error))
  })
}
