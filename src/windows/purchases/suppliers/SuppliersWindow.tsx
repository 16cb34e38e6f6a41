import { UnbuiltWindow } from '../../UnbuiltWindow'

export const SuppliersWindow = UnbuiltWindow
