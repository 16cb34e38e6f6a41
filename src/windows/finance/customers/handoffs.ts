import { WindowStore } from '../../../state/windows'
import { OpenInvoiceStore } from '../../sales/orders/openInvoiceStore'
import { type CollectionRequest, FinanceHandoffStore } from '../financeHandoff'

// Each hands its record over first: the window takes it as soon as it is active.

export function openVoucher(id: number) {
  FinanceHandoffStore.getState().showVoucher(id)
  WindowStore.getState().open('finance')
}

export function collect(request: CollectionRequest) {
  FinanceHandoffStore.getState().collect(request)
  WindowStore.getState().open('finance')
}

export function openInvoice(id: number) {
  OpenInvoiceStore.getState().open(id)
  WindowStore.getState().open('orders')
}
