import type { QueryFamily } from '../../../api/families'
import { type SupplierFields, type SupplierPaymentInput, suppliers } from '../../../api/kestav/suppliers'
import { isOutcomeOpen } from '../../../ui/failures'
import { useWrite } from '../../../ui/useWrite'

/** Everything that shows a supplier's account. */
export const SUPPLIER_FAMILIES: readonly QueryFamily[] = ['suppliers', 'purchases', 'reports', 'pos']

const inForm = { refreshes: SUPPLIER_FAMILIES, endsRefreshed: true, failureInForm: true }

export const useSaveSupplier = (id: number | undefined) =>
  useWrite({
    ...inForm,
    send: (fields: SupplierFields) => suppliers.save(fields, id),
    success: (_fields, { message }) => message,
    offline: 'لا يمكن حفظ المورد بدون اتصال بـ KESTAV.',
  })

/** `onLost` is told when the payment may have been booked although no answer came. */
export const usePaySupplier = (id: number, onLost: () => void) =>
  useWrite({
    ...inForm,
    refreshes: [...SUPPLIER_FAMILIES, 'finance'],
    send: (payment: SupplierPaymentInput) =>
      suppliers.pay(id, payment).catch((error: unknown) => {
        if (isOutcomeOpen(error)) onLost()
        throw error
      }),
    success: (_payment, { message }) => message,
    offline: 'لا يمكن تسجيل دفعة بدون اتصال بـ KESTAV.',
  })
