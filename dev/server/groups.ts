import { auth } from './auth'
import { inventoryActivity } from './inventoryActivity'
import { orders } from './orders'
import { pages } from './pages'
import { pos } from './pos'
import { products } from './products'
import { purchases } from './purchases'
import type { Group } from './router'
import { stockOperations } from './stockOperations'
import { storage } from './storage'
import { suppliers } from './suppliers'

/** Every API group that the server answers, one line each. Where two name the same path, the upper one answers. */
export const groups: readonly Group[] = [
  auth,
  orders,
  pos,
  products,
  purchases,
  suppliers,
  storage,
  stockOperations,
  inventoryActivity,
  // Print pages, reports and pictures come last: they stand in where a group has no page of its own.
  pages,
]
