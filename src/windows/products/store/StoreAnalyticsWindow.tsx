import { UnbuiltWindow } from '../../UnbuiltWindow'

export const StoreAnalyticsWindow = UnbuiltWindow
