import { UnbuiltWindow } from '../../UnbuiltWindow'
import type { StockOperationsViewProps } from './StockOperationsView'

export type BranchStorageViewProps = Omit<StockOperationsViewProps, 'initialTarget'>

export const BranchStorageView = (_props: BranchStorageViewProps) => <UnbuiltWindow />
