import type { PosProduct } from '../../../api/kestav/pos'
import { type CartLine, CartStore, type SaleMode } from '../../../state/cart'
import { toast } from '../../../state/toasts'
import type { Choice } from '../../../ui/dialogs/ChoiceDialog'
import { formatMoney } from '../../../ui/formatMoney'
import { Refusal } from '../../../ui/writes/failures'

/** What the cashier has to say before a product goes into the cart. */
export type ProductQuestion =
  | { about: 'option'; product: PosProduct }
  /** A sale or an exchange? */
  | { about: 'mode'; product: PosProduct; color: string }

/** The question that comes first for a product, or for one of its options; null when there is none. */
export function questionFor(product: PosProduct, color?: string): ProductQuestion | null {
  if (color === undefined && product.has_colors && product.colors.length > 0) return { about: 'option', product }
  const isExchangeable = product.has_exchange_sale && (product.exchange_sale_price ?? 0) > 0
  return isExchangeable ? { about: 'mode', product, color: color ?? '' } : null
}

/** How many of a product and option the whole cart takes, exchanges included. */
export const wantedOf = (
  lines: { productId: number; color: string; qty: number }[],
  productId: number,
  color: string,
) => lines.reduce((sum, line) => (line.productId === productId && line.color === color ? sum + line.qty : sum), 0)

/** More than the stock may be sold: the order then waits for it. */
export function addToCart(product: PosProduct, color = '', saleMode: SaleMode = 'normal'): void {
  const { name, available } = CartStore.getState().add(product, color, saleMode)
  if (wantedOf(CartStore.getState().lines, product.id, color) > available) {
    toast.info(`${name}: الكمية أكبر من المتوفر — سيُقفل الطلب بانتظار المخزون`)
  }
}

export const optionChoices = ({ colors, price }: PosProduct): Choice<string>[] =>
  colors
    .filter(({ active }) => active !== false)
    .map(({ name, qty, sale_price }) => ({
      value: name,
      label: name,
      hint: `متوفر ${qty ?? 0} · ${formatMoney(sale_price ?? price)}`,
    }))

export const modeChoices = (product: PosProduct, color: string): Choice<SaleMode>[] => {
  const option = product.colors.find(({ name }) => name === color)
  return [
    { value: 'normal', label: 'بيع', hint: formatMoney(option?.sale_price || product.price) },
    { value: 'exchange', label: 'استبدال', hint: formatMoney(product.exchange_sale_price ?? 0) },
  ]
}

/** Whoever has typed 12.5 may have meant 125. */
export function refuseBrokenPieces(lines: readonly Pick<CartLine, 'name' | 'qty'>[]): void {
  const broken = lines.find(({ qty }) => !Number.isInteger(qty) || qty < 1)
  if (broken) throw new Refusal(`كمية «${broken.name}» يجب أن تكون عدداً صحيحاً أكبر من صفر.`)
}
