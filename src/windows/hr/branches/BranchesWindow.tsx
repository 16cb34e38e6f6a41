import { UnbuiltWindow } from '../../UnbuiltWindow'

export const BranchesWindow = UnbuiltWindow
