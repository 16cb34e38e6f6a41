import { UnbuiltWindow } from '../../UnbuiltWindow'

export const CustomersWindow = UnbuiltWindow
