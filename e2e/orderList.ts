import type { Page } from '@playwright/test'
import type { DevServer } from '../dev/server/server'
import { openWindow } from './application'

export const openOrders = (page: Page) => openWindow(page, 'الطلبات', 'إدارة الطلبات')

export const row = (page: Page, id: number) => page.locator(`[data-window="orders"] tr[data-id="${id}"]`)

/** The orders of the branch in which the user works, newest first. */
export const ordersOf = ({ company }: DevServer) =>
  company.orders.rows.filter(({ branch_id }) => branch_id === 1).toReversed()
