import type { FinanceFields } from '../../../api/kestav/financeCommand'
import type { FinanceOperationRequest } from '../financeRecords'
import { financeToday } from '../financeToday'

export type OperationValues = Record<
  'reason' | 'amount' | 'principal' | 'interest' | 'fees' | 'first_due' | 'instalments' | 'treasury_account_id',
  string
>
type Operation = FinanceOperationRequest['operation']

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
    transaction_date: financeToday(),
    treasury_account_id,
    notes: reason,
    // The server reads it where an operation makes a voucher.
    intent: mayApprove ? 'post' : 'pending',
    ...(operation === 'loan.pay' && { amount, ...(principal !== '' && { principal, interest, fees }) }),
    ...(operation === 'loan.accrue' && { amount }),
    ...(operation === 'loan.reschedule' && { first_due, instalments }),
  }
}
