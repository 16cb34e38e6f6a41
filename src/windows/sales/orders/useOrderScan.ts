import { useRef } from 'react'
import { type OrderRow, orders } from '../../../api/kestav/orders'
import { toast } from '../../../state/toasts'
import { useBarcodeScanner } from '../../../ui/keys/useBarcodeScanner'
import { failureMessage } from '../../../ui/writes/failures'
import { OrderScanSettingsStore } from '../orderScanSettings'

/** Order numbers are short. */
export const SHORTEST_ORDER_CODE = 3

type OrderScan = {
  enabled: boolean
  /** The orders on screen; any other code is looked up. */
  rows: readonly OrderRow[] | undefined
  canShip: boolean
  onSelect: (orderId: number) => void
  onShip: (code: string, order: OrderRow | undefined) => void
  onDetails: (orderId: number) => void
}

/** Does with a scanned order what the user has set. */
export function useOrderScan({ enabled, rows, canShip, onSelect, onShip, onDetails }: OrderScan) {
  const action = OrderScanSettingsStore((s) => s.scanAction)
  const latestCode = useRef('')

  async function scan(code: string) {
    latestCode.current = code
    const row = rows?.find(({ id }) => String(id) === code)
    if (action === 'shipping' && canShip) return onShip(code, row)
    try {
      const id = row?.id ?? (await orders.findByBarcode(code))
      if (action === 'select') onSelect(id)
      // A slow answer must not replace the order that was scanned after it.
      else if (latestCode.current === code) onDetails(id)
    } catch (error) {
      toast.error(failureMessage(error))
    }
  }
  useBarcodeScanner((code) => void scan(code), enabled && action !== 'off', SHORTEST_ORDER_CODE)
  return scan
}
