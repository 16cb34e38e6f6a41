import { UnbuiltWindow } from '../../UnbuiltWindow'

export const PermissionsWindow = UnbuiltWindow
