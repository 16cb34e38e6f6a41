import { UnbuiltWindow } from '../UnbuiltWindow'

export const ShippingCenterWindow = UnbuiltWindow
