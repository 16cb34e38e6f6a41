import { UnbuiltWindow } from '../UnbuiltWindow'

export const FinanceWindow = UnbuiltWindow
