import { Ban, ListChecks, type LucideIcon, PanelRightOpen, Truck } from 'lucide-react'
import { create } from 'zustand'
import { readStored, writeStored } from '../../state/storage'

const STORAGE_KEY = 'kestav-management:orders'

/** What the orders window does with a scanned order code. */
export const SCAN_ACTIONS = [
  { id: 'shipping', label: 'باركود شركة النقل', icon: Truck },
  { id: 'details', label: 'تفاصيل الطلب', icon: PanelRightOpen },
  { id: 'select', label: 'تحديد الطلب', icon: ListChecks },
  { id: 'off', label: 'إيقاف', icon: Ban },
] as const satisfies { id: string; label: string; icon: LucideIcon }[]
export type ScanAction = (typeof SCAN_ACTIONS)[number]['id']

type OrderScanSettings = {
  scanAction: ScanAction
  /** Scanning the last piece saves the waybill at once. */
  autoSaveShipping: boolean
}

function loadOrderScanSettings(): OrderScanSettings {
  const stored = (readStored(STORAGE_KEY) ?? {}) as Record<string, unknown>
  const action = SCAN_ACTIONS.find(({ id }) => id === stored.scanAction)
  return {
    scanAction: action?.id ?? 'shipping',
    autoSaveShipping: typeof stored.autoSaveShipping === 'boolean' ? stored.autoSaveShipping : true,
  }
}

type OrderScanSettingsState = OrderScanSettings & { update: (change: Partial<OrderScanSettings>) => void }

export const OrderScanSettingsStore = create<OrderScanSettingsState>()((set, get) => ({
  ...loadOrderScanSettings(),
  update: (change) => {
    set(change)
    const { scanAction, autoSaveShipping } = get()
    writeStored(STORAGE_KEY, { scanAction, autoSaveShipping })
  },
}))
