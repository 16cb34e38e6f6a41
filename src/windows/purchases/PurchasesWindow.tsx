import { UnbuiltWindow } from '../UnbuiltWindow'

export const PurchasesWindow = UnbuiltWindow
