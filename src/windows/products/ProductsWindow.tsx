import { UnbuiltWindow } from '../UnbuiltWindow'

export const ProductsWindow = UnbuiltWindow
