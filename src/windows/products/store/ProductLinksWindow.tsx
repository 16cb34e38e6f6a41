import { UnbuiltWindow } from '../../UnbuiltWindow'

export const ProductLinksWindow = UnbuiltWindow
