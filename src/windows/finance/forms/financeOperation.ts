import { baghdadToday } from '../../../../shared/baghdadTime'
import type { FinanceFields } from '../../../api/kestav/financeCommand'
import type { FinanceOperationRequest } from '../financeRecords'

export type OperationValues = Record<
  'reason' | 'amount' | 'principal' | 'interest' | 'fees' | 'first_due' | 'instalments' | 'treasury_account_id',
  string
>
type Operation = FinanceOperationRequest['operation']

export const initialValues = ({ record }: FinanceOperationRequest): OperationValues => ({
  reason: '',
  amount: '',
  principal: '',
  interest: '0',
  fees: '0',
  first_due: baghdadToday(),
  instalments: '12',
  treasury_account_id: String(record.treasury_account_id ?? ''),
})

export const needsReason = (operation: Operation): boolean =>
  ['voucher.reverse', 'voucher.reject', 'voucher.cancel', 'loan.reschedule'].includes(operation)

export const asksReason = (operation: Operation): boolean => needsReason(operation) || operation === 'loan.accrue'

export function operationBody(
  { operation, record }: FinanceOperationRequest,
  values: OperationValues,
  mayApprove: boolean,
): FinanceFields {
  const { reason, amount, principal, interest, fees, first_due, instalments, treasury_account_id } = values
  return {
    id: record.id,
    version: record.version,
    reason,
    transaction_date: baghdadToday(),
    treasury_account_id,
    notes: reason,
    // The server reads it where an operation makes a voucher.
    intent: mayApprove ? 'post' : 'pending',
    ...(operation === 'loan.pay' && { amount, ...(principal !== '' && { principal, interest, fees }) }),
    ...(operation === 'loan.accrue' && { amount }),
    ...(operation === 'loan.reschedule' && { first_due, instalments }),
  }
}
