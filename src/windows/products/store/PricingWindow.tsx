import { UnbuiltWindow } from '../../UnbuiltWindow'

export const PricingWindow = UnbuiltWindow
