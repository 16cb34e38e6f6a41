import { assistant } from './assistant'
import { auth } from './auth'
import { branchCash } from './branchCash'
import { branches } from './branches'
import { catalog } from './catalog'
import { customers } from './customers'
import { deviceStock } from './deviceStock'
import { distribution } from './distribution'
import { expenseAllocation } from './expenseAllocation'
import { expenses } from './expenses'
import { finance } from './finance'
import { hr } from './hr'
import { inventoryActivity } from './inventoryActivity'
import { inventoryAudit } from './inventoryAudit'
import { orders } from './orders'
import { pages } from './pages'
import { permissions } from './permissions'
import { pos } from './pos'
import { pricing } from './pricing'
import { products } from './products'
import { purchases } from './purchases'
import { recommendations } from './recommendations'
import { reports } from './reports'
import type { Group } from './router'
import { shipping } from './shipping'
import { snapshots } from './snapshots'
import { stockOperations } from './stockOperations'
import { storage } from './storage'
import { storeAnalytics } from './storeAnalytics'
import { suppliers } from './suppliers'
import { sync } from './sync'
import { workspace } from './workspace'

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
