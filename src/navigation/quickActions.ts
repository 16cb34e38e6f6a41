import { HandCoins, Package, Receipt, ScanBarcode, Search, UserRoundPlus } from 'lucide-react'
import { SessionStore } from '../state/session'
import type { WindowId } from '../state/windows'
import { type Icon, OrdersIcon } from '../ui/icon'
import { canOpenWindow } from './windowAccess'
import { WindowRegistry } from './windowRegistry'
import { QUICK_ACTIONS, type QuickAction } from './workspacePreferences'

export const QUICK_ACTION_LABELS: Record<QuickAction, string> = {
  order: 'إضافة طلب',
  sale: 'بيع جديد',
  expense: 'إضافة مصروف',
  receipt: 'سند قبض',
  audit: 'جرد سريع',
  search: 'بحث شامل',
  product: 'منتج جديد',
  customer: 'عميل جديد',
}

export const QUICK_ACTION_ICONS: Record<QuickAction, Icon> = {
  order: OrdersIcon,
  sale: ScanBarcode,
  expense: Receipt,
  receipt: HandCoins,
  audit: WindowRegistry.products.icon,
  search: Search,
  product: Package,
  customer: UserRoundPlus,
}

/** The search opens the quick search instead of a window. */
export const QUICK_ACTION_WINDOWS: Record<QuickAction, WindowId | null> = {
  order: 'pos',
  sale: 'pos',
  expense: 'expenses',
  receipt: 'finance',
  audit: 'products',
  search: null,
  product: 'products',
  customer: 'customers',
}

export const quickActionsForWindow = (id: WindowId) =>
  QUICK_ACTIONS.filter((action) => QUICK_ACTION_WINDOWS[action] === id)

export function canRunQuickAction(action: QuickAction): boolean {
  const { session } = SessionStore.getState()
  const window = QUICK_ACTION_WINDOWS[action]
  if (!session || (window && !canOpenWindow(window, session))) return false
  switch (action) {
    case 'receipt':
      return session.permissions.includes('finance.create')
    case 'audit':
      return session.permissions.includes('inventory.audit.view')
    case 'product':
      return session.permissions.includes('can_manage_inventory')
    default:
      return true
  }
}
