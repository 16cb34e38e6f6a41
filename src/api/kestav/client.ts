import { auth } from './auth'
import { branchCash } from './branchCash'
import { branches } from './branches'
import { cashShifts } from './cashShifts'
import { catalog } from './catalog'
import { config } from './config'
import { customers } from './customers'
import { displayPreferences } from './displayPreferences'
import { expenses } from './expenses'
import { finance } from './finance'
import { financialControl } from './financialControl'
import { hr } from './hr'
import { inventoryActivity } from './inventoryActivity'
import { inventoryAudit } from './inventoryAudit'
import { orders } from './orders'
import { permissions } from './permissions'
import { pos } from './pos'
import { pricing } from './pricing'
import { products } from './products'
import { purchases } from './purchases'
import { recommendations } from './recommendations'
import { reports } from './reports'
import { shipping } from './shipping'
import { stockOperations } from './stockOperations'
import { storeAnalytics } from './storeAnalytics'
import { suppliers } from './suppliers'

/** Every server operation of the page, by group. */
export const apiClient = {
  displayPreferences,
  auth,
  orders,
  pos,
  products,
  purchases,
  reports,
  suppliers,
  hr,
  finance,
  customers,
  expenses,
  shipping,
  branches,
  permissions,
  catalog,
  pricing,
  storeAnalytics,
  recommendations,
  branchCash,
  inventoryAudit,
  inventoryActivity,
  stockOperations,
  cashShifts,
  financialControl,
  config,
}
