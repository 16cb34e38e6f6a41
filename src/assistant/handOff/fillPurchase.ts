import { apiClient } from '../../api/kestav/client'
import type { DraftFields } from '../../navigation/assistantDrafts'
import { isPurchaseDraftEmpty, PurchaseDraftStore } from '../../windows/purchases/purchaseDraftStore'
import { DRAFT_IN_THE_WAY } from './fillCart'
import { type NamedItem, resolveProposalProducts } from './proposalProducts'

/** A save on its way empties the draft when it succeeds, whatever stands in it by then. */
function isFree(): boolean {
  const draft = PurchaseDraftStore.getState()
  return !draft.saving && isPurchaseDraftEmpty(draft)
}

/** Puts the proposed products into the empty purchase invoice. */
export async function fillPurchase(fields: DraftFields<'purchase'>, recheck: () => void): Promise<void> {
  if (!isFree()) throw new Error(DRAFT_IN_THE_WAY)
  const found = await Promise.all(resolveProposalProducts(fields.items ?? []).map(findForPurchase))
  recheck()
  if (!isFree()) throw new Error('تغيّرت مسودة المشتريات؛ لم يتم استبدالها.')
  const { addProduct, updateLine, patch } = PurchaseDraftStore.getState()
  for (const { product, color, quantity, unitCost } of found) {
    const { key } = addProduct(product)
    // An option brings its own cost; the proposed one comes after it.
    updateLine(key, { qty: quantity, ...(color && { color }) })
    if (unitCost !== undefined) updateLine(key, { unitCost })
  }
  const { note = '', supplierInvoiceNo } = fields
  patch({ notes: note, ...(supplierInvoiceNo && { supplierInvoiceNo }) })
}

async function findForPurchase({ product_id, name, color, quantity, unitCost }: NamedItem) {
  const product = (await apiClient.purchases.searchProducts(name)).find(({ id }) => id === product_id)
  if (!product) throw new Error('أحد المنتجات غير متاح ضمن نطاق المشتريات الحالي.')
  const option = product.colors.find((option) => option.active !== false && option.name === color)
  if (product.has_colors && !option) throw new Error('حدد لوناً فعالاً للمنتج قبل تجهيز المسودة.')
  return { product, color: option?.name, quantity, unitCost }
}
