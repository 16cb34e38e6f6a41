import { Activity, Boxes, ClipboardCheck, History, Warehouse } from 'lucide-react'
import type { Permission } from '../../../shared/session'
import type { Tab } from '../../ui/TabStrip'

export type ProductsTab = 'catalog' | 'operations' | 'activity' | 'count' | 'history'

const TABS: (Tab<ProductsTab> & { permission: Permission })[] = [
  { id: 'catalog', label: 'المنتجات', icon: Boxes, permission: 'can_manage_inventory' },
  { id: 'operations', label: 'إدارة المخزون', icon: Warehouse, permission: 'can_manage_inventory' },
  { id: 'activity', label: 'حركة المخزون', icon: Activity, permission: 'can_manage_inventory' },
  { id: 'count', label: 'جرد المخزون', icon: ClipboardCheck, permission: 'inventory.audit.view' },
  { id: 'history', label: 'سجل الجرد', icon: History, permission: 'inventory.audit.view' },
]

export const permittedTabs = (permissions: readonly Permission[]) =>
  TABS.filter(({ permission }) => permissions.includes(permission))

/** The tab to show when this one was asked for: a right may have gone since. Null: there is none. */
export function shownTab(wanted: ProductsTab, permissions: readonly Permission[]): ProductsTab | null {
  const tabs = permittedTabs(permissions)
  return (tabs.find(({ id }) => id === wanted) ?? tabs[0])?.id ?? null
}
