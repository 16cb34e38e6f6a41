import { Ban, ListChecks, type LucideIcon, PanelRightOpen, Truck } from 'lucide-react'
import { z } from 'zod'
import { storedSettings } from '../../state/storedSettings'

/** The answers to a scan in the orders window. */
export const SCAN_ACTIONS = [
  { id: 'shipping', label: 'باركود شركة النقل', icon: Truck },
  { id: 'details', label: 'تفاصيل الطلب', icon: PanelRightOpen },
  { id: 'select', label: 'تحديد الطلب', icon: ListChecks },
  { id: 'off', label: 'إيقاف', icon: Ban },
] as const satisfies { id: string; label: string; icon: LucideIcon }[]
type ScanAction = (typeof SCAN_ACTIONS)[number]['id']

type OrderScanSettings = {
  scanAction: ScanAction
  /** Scanning the last piece saves the waybill at once. */
  autoSaveShipping: boolean
}

export const OrderScanSettingsStore = storedSettings<OrderScanSettings>(
  'kestav-management:orders',
  { scanAction: 'shipping', autoSaveShipping: true },
  { scanAction: z.enum(SCAN_ACTIONS.map(({ id }) => id)), autoSaveShipping: z.boolean() },
)
