import { type FinanceSelection, financeRights } from '../financeRecords'
import { AccountDetails } from './AccountDetails'
import { LoanDetails } from './LoanDetails'
import type { RecordProps } from './recordProps'
import { VoucherDetails } from './VoucherDetails'

type FinanceRecordDetailsProps = Omit<RecordProps, 'id' | 'can' | 'onClose'> & { selection: FinanceSelection | null }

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
