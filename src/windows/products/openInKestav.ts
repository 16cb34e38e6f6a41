import { products } from '../../api/kestav/products'
import { toast } from '../../state/toasts'
import { failureMessage } from '../../ui/writes/failures'

/** Shows the product's page of the web application in the system's browser. */
export const openInKestav = (id: number) =>
  void products.openInKestav(id).catch((error: unknown) => toast.error(failureMessage(error)))
