import { apiClient } from '../../api/kestav/client'
import type { DraftFields } from '../../navigation/assistantDrafts'
import { CartStore } from '../../state/cart'
import { isCartEmpty } from '../engine/handOffChecks'
import { type NamedItem, resolveProposalProducts } from './proposalProducts'

const SEARCHED_PRODUCTS = 50

export const DRAFT_IN_THE_WAY = 'توجد مسودة حالية. أكملها أو أفرغها بنفسك قبل فتح مقترح جديد.'

/** Puts the proposed products into the empty cart, at the prices of the point of sale. */
export async function fillCart({ items = [] }: DraftFields<'sale'>, recheck: () => void): Promise<void> {
  if (!isCartEmpty()) throw new Error(DRAFT_IN_THE_WAY)
  const named = resolveProposalProducts(items)
  const { branch_id } = await apiClient.pos.bootstrap()
  if (!branch_id) throw new Error('اختر فرع تشغيل محدداً داخل نقطة البيع أولاً.')
  const found = await Promise.all(named.map(findForSale))
  recheck()
  if (!isCartEmpty()) throw new Error('تغيّرت السلة أثناء قراءة المنتجات؛ لم يتم استبدالها.')
  const { add, setQty } = CartStore.getState()
  for (const { product, color, quantity } of found) setQty(add(product, color).key, quantity)
}

async function findForSale({ product_id, name, color, quantity }: NamedItem) {
  const { rows } = await apiClient.pos.products({ page: 1, pageSize: SEARCHED_PRODUCTS, search: name })
  const product = rows.find(({ id }) => id === product_id)
  if (!product) throw new Error('أحد المنتجات غير متاح للبيع ضمن الفرع الحالي.')
  const option = product.colors.find((option) => option.name === color)
  if (product.has_colors && !option) throw new Error('حدد لون المنتج بدقة قبل تجهيز المسودة.')
  if ((option?.qty ?? product.quantity) < quantity) {
    throw new Error('الكمية المقترحة تتجاوز الرصيد الحالي؛ راجع المخزون.')
  }
  return { product, color: option?.name, quantity }
}
