import type { QueryFamily } from '../../api/families'
import { type PurchaseRow, purchases } from '../../api/kestav/purchases'
import { toast } from '../../state/toasts'
import { failureMessage } from '../../ui/writes/failures'
import { useCommand } from '../../ui/writes/useCommand'
import { useWrite } from '../../ui/writes/useWrite'

/** What a purchase moves: the goods, and the money of company and supplier. */
export const PURCHASE_FAMILIES: readonly QueryFamily[] = [
  'purchases',
  'products',
  'pos',
  'suppliers',
  'finance',
  'reports',
]

export const useCancelPurchase = () =>
  useWrite({
    send: ({ id }: PurchaseRow) => purchases.cancel(id),
    success: ({ invoice_no }, { message }) => message || `تم إلغاء ${invoice_no}.`,
    refreshes: PURCHASE_FAMILIES,
  })

/** `onCreated` is called also when the form has gone meanwhile. */
export const useQuickCreateSupplier = (onCreated: (supplier: { id: number; name: string }) => void) =>
  useCommand('unkeyed', {
    record: 'purchases/new-supplier',
    inAnyBranch: true,
    send: ({ body }: { body: { name: string; phone: string } }) => purchases.quickCreateSupplier(body),
    success: (_fields, { name }) => `تمت إضافة المورد ${name}`,
    report: (_fields, supplier) => onCreated(supplier),
    onFailed: (error) => toast.error(failureMessage(error)),
    refreshes: ['purchases', 'suppliers'],
  })
