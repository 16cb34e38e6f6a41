import type { OrderDetails, OrderItem, OrderRow } from '../../../api/kestav/orders'
import { readStored, writeStored } from '../../../state/storage'
import { isReturnedWord } from './orderStatus'

/** One waybill for the order, or one for each piece. */
export type NumberMode = 'order' | 'pieces'

/** Saving a waybill moves orders with these statuses on to shipping. */
export const PRE_SHIPPING_STATUSES = ['تم الطلب', 'معباة']

export const WAYBILL_LENGTH = 200

/** One label for each piece that the carrier marks. */
export const pieceLabels = (items: readonly Pick<OrderItem, 'name' | 'qty'>[]): string[] =>
  items.flatMap(({ name, qty }) => {
    const label = name?.trim() || 'منتج'
    const pieces = Math.max(0, Math.floor(qty))
    return pieces === 1 ? [label] : Array.from({ length: pieces }, (_, index) => `${label} — ${index + 1}`)
  })

type StoredCodes = Pick<OrderDetails['order'], 'shipping_barcode' | 'shipping_barcodes'>

export function storedShippingCodes({ shipping_barcode, shipping_barcodes }: StoredCodes): string[] {
  if (shipping_barcodes?.length) return shipping_barcodes
  return shipping_barcode && shipping_barcode !== '—' ? [shipping_barcode] : []
}

/** What stands against saving; null when nothing does. The codes come without blanks around them. */
export function validateShippingCodes(carrierId: number | null, codes: readonly string[]): string | null {
  if (carrierId === null) return 'اختر شركة النقل.'
  if (codes.some((code) => code.length > WAYBILL_LENGTH)) return 'رقم الوصل لا يتجاوز 200 حرف.'
  if (codes.includes('')) return codes.length > 1 ? 'أدخل باركود الشحن لكل قطعة.' : 'أدخل باركود الشحن.'
  if (new Set(codes).size < codes.length) return 'لا يمكن تكرار نفس باركود الشحن.'
  return null
}

/** Locked, returned or cancelled: its waybills may not change. */
export function isShippingBlocked(order: OrderDetails['order'] | undefined, row: OrderRow | null): boolean {
  const status = order?.status ?? row?.status
  return (
    (order?.is_stock_locked ?? row?.is_stock_locked ?? false) ||
    isReturnedWord(status) ||
    status?.trim() === 'ملغي' ||
    isReturnedWord(order?.payment ?? row?.payment_status)
  )
}

const LAST_CARRIER_KEY = 'kestav.orders.lastShippingCompany'

function loadLastCarrier(): number | null {
  const id = readStored(LAST_CARRIER_KEY)
  return Number.isSafeInteger(id) && (id as number) > 0 ? (id as number) : null
}
export const saveLastCarrier = (id: number) => writeStored(LAST_CARRIER_KEY, id)

type HasCarrier = { shipping_company_id?: number | null } | null | undefined

/** The carrier of the order, else the one used last, else the only one. */
export function defaultCarrier(carriers: readonly { id: number }[], order: HasCarrier, row: HasCarrier): number | null {
  const candidates = [order?.shipping_company_id, row?.shipping_company_id, loadLastCarrier()]
  const known = candidates.find((id) => carriers.some((carrier) => carrier.id === id))
  return known ?? (carriers.length === 1 ? (carriers[0]?.id ?? null) : null)
}
