import type { SupplierDetails } from '../../../api/kestav/suppliers'

type SupplierStatementEntry = {
  key: string
  date: string
  label: string
  reference: string
  amount: number
  kind: 'purchase' | 'payment'
}

/** Goods sold to the supplier settle his account like a payment. */
export const isSettlement = ({ payment_method }: { payment_method: string }) => payment_method === 'offset'

export const paymentReference = ({ id, document_number }: { id: number; document_number: string }) =>
  document_number || `#${id}`

export const isReceived = ({ status }: { status: string }) => status !== 'draft' && status !== 'cancelled'

/** What moved the account, newest first; on one day the purchases stand before the payments. */
export function statementEntries({ purchases, payments }: SupplierDetails): SupplierStatementEntry[] {
  const entries: SupplierStatementEntry[] = [
    ...purchases.filter(isReceived).map(({ id, date, invoice_no, grand_total }) => ({
      key: `p-${id}`,
      date,
      label: 'فاتورة شراء',
      reference: invoice_no,
      amount: grand_total,
      kind: 'purchase' as const,
    })),
    ...payments.map((payment) => ({
      key: `pay-${payment.id}`,
      date: payment.date.slice(0, 10),
      label: isSettlement(payment) ? 'تسوية ببيع للمورد' : 'دفعة للمورد',
      reference: paymentReference(payment),
      amount: payment.amount,
      kind: 'payment' as const,
    })),
  ]
  return entries.sort((a, b) => (a.date < b.date ? 1 : a.date > b.date ? -1 : 0))
}
