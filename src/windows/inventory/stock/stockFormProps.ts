import type { StockOperationsMeta } from '../../../api/kestav/stockOperations'
import type { StockCommandResult } from '../../../api/stockCommands'

export type StockFormProps = {
  meta: StockOperationsMeta
  scope: string
  active: boolean
  onClose: () => void
  onSaved: (receipt: StockCommandResult) => void
}
