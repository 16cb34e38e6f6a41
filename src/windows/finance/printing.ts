import { toast } from '../../state/toasts'
import { failureMessage } from '../../ui/writes/failures'

/** Says why a print page could not be opened. */
export const printing = (opened: Promise<unknown>) =>
  void opened.catch((error: unknown) => toast.error(failureMessage(error)))
