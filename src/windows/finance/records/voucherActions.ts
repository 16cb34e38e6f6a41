import type { FinanceMeta, FinanceVoucher } from '../../../api/kestav/finance'
import { type FinanceParty, financeRights, type VoucherOperation } from '../financeRecords'

/** Whose account can be shown for the voucher. */
export const partyOf = ({ party_type, party_id }: FinanceVoucher): FinanceParty | null =>
  party_id !== null && (party_type === 'customer' || party_type === 'supplier')
    ? { type: party_type, id: party_id }
    : null

/** What can be done with the voucher now. */
export function voucherActions(voucher: FinanceVoucher, meta: FinanceMeta | undefined) {
  const can = financeRights(meta)
  const { status, category, source_type, payload } = voucher
  const isDraft = status === 'draft'
  // An automatic voucher follows its document, which takes it back by itself.
  const standsAlone = !source_type?.endsWith('_auto') && !payload?.returned_invoice
  const offered: Record<VoucherOperation, boolean> = {
    'voucher.submit': isDraft && can('create'),
    'voucher.approve': (isDraft || status === 'pending') && can('approve'),
    'voucher.reverse': status === 'posted' && standsAlone && can('reverse'),
    'voucher.reject': status === 'pending' && can('approve'),
    'voucher.cancel': isDraft && can('create'),
  }
  return {
    canEdit: isDraft && can('create') && (meta?.categories.some(({ id }) => id === category) ?? false),
    operations: (Object.keys(offered) as VoucherOperation[]).filter((operation) => offered[operation]),
  }
}
