import { assistant } from './assistant/assistant'
import { branches } from './branches/branches'
import { distribution } from './branches/distribution'
import { expenseAllocation } from './branches/expenseAllocation'
import { permissions } from './branches/permissions'
import { customers } from './customers/customers'
import { branchCash } from './finance/branchCash'
import { expenses } from './finance/expenses'
import { finance } from './finance/finance'
import { hr } from './hr/hr'
import type { Group } from './http/router'
import { inventoryActivity } from './inventory/inventoryActivity'
import { inventoryAudit } from './inventory/inventoryAudit'
import { stockOperations } from './inventory/stockOperations'
import { storage } from './inventory/storage'
import { pages } from './pages'
import { catalog } from './products/catalog'
import { pricing } from './products/pricing'
import { products } from './products/products'
import { recommendations } from './products/recommendations'
import { storeAnalytics } from './products/storeAnalytics'
import { purchases } from './purchases/purchases'
import { suppliers } from './purchases/suppliers'
import { reports } from './reports/reports'
import { deviceStock } from './sales/deviceStock'
import { orders } from './sales/orders'
import { pos } from './sales/pos'
import { sync } from './sales/sync'
import { auth } from './shell/auth'
import { snapshots } from './shell/snapshots'
import { workspace } from './shell/workspace'
import { shipping } from './shipping/shipping'

/** Every API group that the server answers, one line each. Where two name the same path, the upper one answers. */
export const groups: readonly Group[] = [
  auth,
  orders,
  pos,
  products,
  purchases,
  reports,
  suppliers,
  storage,
  stockOperations,
  inventoryActivity,
  inventoryAudit,
  hr,
  finance,
  customers,
  expenses,
  shipping,
  catalog,
  pricing,
  storeAnalytics,
  recommendations,
  branches,
  branchCash,
  expenseAllocation,
  distribution,
  permissions,
  workspace,
  assistant,
  snapshots,
  deviceStock,
  sync,
  // Print pages, reports and pictures come last: they stand in where a group has no page of its own.
  pages,
]
