import type { FinanceMeta, FinanceVoucher } from '../../../api/kestav/finance'
import type { FinanceOperationRequest, FinanceParty, FinanceSelection, financeRights } from '../financeRecords'

export type RecordProps = {
  id: number
  /** The window is shown: records are read only then. */
  active: boolean
  meta: FinanceMeta | undefined
  can: ReturnType<typeof financeRights>
  online: boolean
  onShow: (record: FinanceSelection | null) => void
  onParty: (party: FinanceParty) => void
  onEdit: (voucher: FinanceVoucher) => void
  onOperation: (request: FinanceOperationRequest) => void
  onClose: () => void
}
