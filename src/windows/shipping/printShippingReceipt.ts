import { desktopBridge } from '../../api/bridge'
import { toast } from '../../state/toasts'
import { failureMessage } from '../../ui/writes/failures'

/** Opens the voucher of a receipt for printing. */
export async function printShippingReceipt(id: number): Promise<void> {
  try {
    await desktopBridge().print.open({ kind: 'shipping_receipt', id })
  } catch (error) {
    toast.error(failureMessage(error))
  }
}
