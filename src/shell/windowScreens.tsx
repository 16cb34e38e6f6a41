import { type ComponentType, lazy, Suspense } from 'react'
import type { WindowId } from '../state/windows'
import { RendererErrorBoundary } from './RendererErrorBoundary'
import { UnbuiltWindow } from './UnbuiltWindow'

/** A screen that is loaded when its window is first mounted: `screen('OrdersWindow', () => import('…'))`. */
function screen<Name extends string>(name: Name, load: () => Promise<Record<Name, ComponentType>>): ComponentType {
  return lazy(async () => {
    const screens: Record<string, ComponentType> = await load()
    return { default: screens[name] as ComponentType }
  })
}

/** What each window shows. Screens take no inputs; `WindowStore` tells them whether they are active. */
const WINDOW_SCREENS: Record<WindowId, ComponentType> = {
  orders: screen('OrdersWindow', () => import('../windows/sales/orders/OrdersWindow')),
  purchases: UnbuiltWindow,
  products: UnbuiltWindow,
  pos: screen('PosScreen', () => import('../windows/sales/pos/PosScreen')),
  reports: UnbuiltWindow,
  suppliers: UnbuiltWindow,
  employees: UnbuiltWindow,
  finance: UnbuiltWindow,
  customers: UnbuiltWindow,
  expenses: UnbuiltWindow,
  shipping: UnbuiltWindow,
  branches: UnbuiltWindow,
  permissions: UnbuiltWindow,
  catalog: UnbuiltWindow,
  pricing: UnbuiltWindow,
  storeAnalytics: UnbuiltWindow,
  productLinks: UnbuiltWindow,
}

export function WindowScreen({ id }: { id: WindowId }) {
  const Screen = WINDOW_SCREENS[id]
  return (
    <RendererErrorBoundary>
      <Suspense fallback={null}>
        <Screen />
      </Suspense>
    </RendererErrorBoundary>
  )
}
