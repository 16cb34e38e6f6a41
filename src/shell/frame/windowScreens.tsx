import { type ComponentType, lazy, Suspense } from 'react'
import type { WindowId } from '../../state/windows'
import { useScans } from '../../ui/keys/scans'
import { RendererErrorBoundary } from '../RendererErrorBoundary'

/** A screen that is loaded when its window is first mounted: `screen('OrdersWindow', () => import('…'))`. */
function screen<Name extends string>(name: Name, load: () => Promise<Record<Name, ComponentType>>): ComponentType {
  return lazy(async () => {
    const screens: Record<string, ComponentType> = await load()
    return { default: screens[name] as ComponentType }
  })
}

/** What each window shows. Screens take no inputs; `WindowStore` tells them whether they are active. */
const WINDOW_SCREENS: Record<WindowId, ComponentType> = {
  orders: screen('OrdersWindow', () => import('../../windows/sales/orders/OrdersWindow')),
  purchases: screen('PurchasesWindow', () => import('../../windows/purchases/PurchasesWindow')),
  products: screen('ProductsWindow', () => import('../../windows/products/ProductsWindow')),
  pos: screen('PosScreen', () => import('../../windows/sales/pos/PosScreen')),
  reports: screen('ReportsWindow', () => import('../../windows/reports/ReportsWindow')),
  suppliers: screen('SuppliersWindow', () => import('../../windows/purchases/suppliers/SuppliersWindow')),
  employees: screen('HrWindow', () => import('../../windows/hr/HrWindow')),
  finance: screen('FinanceWindow', () => import('../../windows/finance/FinanceWindow')),
  customers: screen('CustomersWindow', () => import('../../windows/finance/customers/CustomersWindow')),
  expenses: screen('ExpensesWindow', () => import('../../windows/finance/expenses/ExpensesWindow')),
  shipping: screen('ShippingCenterWindow', () => import('../../windows/shipping/ShippingCenterWindow')),
  branches: screen('BranchesWindow', () => import('../../windows/hr/branches/BranchesWindow')),
  permissions: screen('PermissionsWindow', () => import('../../windows/hr/permissions/PermissionsWindow')),
  catalog: screen('CatalogWindow', () => import('../../windows/products/catalog/CatalogWindow')),
  pricing: screen('PricingWindow', () => import('../../windows/products/store/PricingWindow')),
  storeAnalytics: screen('StoreAnalyticsWindow', () => import('../../windows/products/store/StoreAnalyticsWindow')),
  productLinks: screen('ProductLinksWindow', () => import('../../windows/products/store/ProductLinksWindow')),
}

/** Who scans before the screen is there hears that it was too early. */
const ScreenToCome = () => <div ref={useScans(null)} className="k-frame-body" />

export function WindowScreen({ id }: { id: WindowId }) {
  const Screen = WINDOW_SCREENS[id]
  return (
    <RendererErrorBoundary>
      <Suspense fallback={<ScreenToCome />}>
        <Screen />
      </Suspense>
    </RendererErrorBoundary>
  )
}
