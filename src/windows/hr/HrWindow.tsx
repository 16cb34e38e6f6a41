import { UnbuiltWindow } from '../UnbuiltWindow'

export const HrWindow = UnbuiltWindow
