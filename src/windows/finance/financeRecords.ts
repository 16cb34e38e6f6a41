import type { FinanceMeta, FinanceVoucher, LoanContract, VoucherCategory } from '../../api/kestav/finance'
import type { CollectionRequest } from './financeHandoff'

export type FinanceTab = 'vouchers' | 'loans' | 'accounts' | 'shifts' | 'control' | 'journal'

/** The record shown in the details. */
export type FinanceSelection = { type: 'voucher' | 'loan' | 'account'; id: number }

/** Whose account is shown. */
export type FinanceParty = { type: 'customer' | 'supplier'; id: number }

/** The form that is open. */
export type FinanceForm =
  | {
      mode: 'voucher'
      /** The reason that it starts with. */
      category?: VoucherCategory['id']
      /** The draft to be changed. */
      voucher?: FinanceVoucher
      /** The document to be collected. */
      collection?: CollectionRequest
    }
  | { mode: 'loan' }
  | { mode: 'reconciliation' }
  | { mode: 'settings' }

export type VoucherOperation =
  'voucher.submit' | 'voucher.approve' | 'voucher.reverse' | 'voucher.reject' | 'voucher.cancel'
export type LoanOperation = 'loan.fund' | 'loan.pay' | 'loan.accrue' | 'loan.reschedule'

/** A step of a record that waits for its confirmation. */
export type FinanceOperationRequest =
  { operation: VoucherOperation; record: FinanceVoucher } | { operation: LoanOperation; record: LoanContract }

type Capability = 'view' | 'create' | 'approve' | 'reverse' | 'print' | 'loans' | 'reconcile' | 'ledger' | 'settings'

/** The server decides in its meta reply what the user may do; before that came it is nothing. */
export type FinanceRights = (capability: Capability) => boolean
export const financeRights =
  (meta: FinanceMeta | undefined): FinanceRights =>
  (capability) =>
    meta?.capabilities[`finance.${capability}`] ?? false
