import type { LoanContract } from '../../../api/kestav/finance'
import type { FinanceRights, LoanOperation } from '../financeRecords'

/** What can be done with the contract now. */
export function loanActions(loan: LoanContract, can: FinanceRights): LoanOperation[] {
  if (!can('loans') || !can('create')) return []
  const isActive = loan.status === 'active'
  const offered: Record<LoanOperation, boolean> = {
    'loan.fund': loan.status === 'draft' && !loan.pending_vouchers?.length,
    'loan.pay': isActive,
    'loan.accrue': isActive && loan.direction === 'borrowed' && can('approve'),
    'loan.reschedule': isActive && loan.direction !== 'employee',
  }
  return (Object.keys(offered) as LoanOperation[]).filter((operation) => offered[operation])
}
