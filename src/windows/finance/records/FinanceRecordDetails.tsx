import type { FinanceMeta, FinanceVoucher } from '../../../api/kestav/finance'
import {
  type FinanceOperationRequest,
  type FinanceParty,
  type FinanceSelection,
  financeRights,
} from '../financeRecords'
import { AccountDetails } from './AccountDetails'
import { LoanDetails } from './LoanDetails'
import { VoucherDetails } from './VoucherDetails'

type FinanceRecordDetailsProps = Omit<RecordProps, 'id' | 'can' | 'onClose'> & { selection: FinanceSelection | null }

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

/** One voucher, contract or account in full, with the steps that its state and the user's rights allow. */
export function FinanceRecordDetails({ selection, ...props }: FinanceRecordDetailsProps) {
  if (!selection) return null
  const { id } = selection
  const record = { ...props, id, can: financeRights(props.meta), onClose: () => props.onShow(null) }
  switch (selection.type) {
    case 'voucher':
      return <VoucherDetails {...record} />
    case 'loan':
      return <LoanDetails {...record} />
    case 'account':
      return <AccountDetails {...record} />
    default:
      return selection.type satisfies never
  }
}
