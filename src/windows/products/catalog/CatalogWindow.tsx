import { UnbuiltWindow } from '../../UnbuiltWindow'

export const CatalogWindow = UnbuiltWindow
