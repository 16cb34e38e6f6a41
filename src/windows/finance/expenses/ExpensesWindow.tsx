import { UnbuiltWindow } from '../../UnbuiltWindow'

export const ExpensesWindow = UnbuiltWindow
