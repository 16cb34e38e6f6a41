import { UnbuiltWindow } from '../UnbuiltWindow'

export const ReportsWindow = UnbuiltWindow
