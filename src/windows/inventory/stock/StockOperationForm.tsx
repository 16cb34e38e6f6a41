import type { StockOperationMode } from '../targets'
import { PhaseForm } from './PhaseForm'
import { RuleForm } from './RuleForm'
import type { StockFormProps } from './stockFormProps'
import { TransferForm } from './TransferForm'
import type { TransferDraft } from './transferLines'
import { WarehouseForm } from './WarehouseForm'
import { ReversalForm, WriteoffForm } from './WriteoffForm'

type StockOperationFormProps = StockFormProps & {
  mode: StockOperationMode
  /** The place that the user was looking at. */
  location: string
  serverUrl: string | null
  draft: TransferDraft | null
}

export function StockOperationForm({ mode, location, serverUrl, draft, ...form }: StockOperationFormProps) {
  switch (mode.kind) {
    case 'transfer':
      return <TransferForm {...form} location={location} serverUrl={serverUrl} draft={draft} />
    case 'writeoff':
      return <WriteoffForm {...form} row={mode.row} />
    case 'rule':
      return <RuleForm {...form} row={mode.row} />
    case 'warehouse':
      return <WarehouseForm {...form} />
    case 'phase':
      return <PhaseForm {...form} phase={mode.phase} document={mode.document} />
    case 'reverse':
      return <ReversalForm {...form} document={mode.document} />
    default:
      return mode satisfies never
  }
}
