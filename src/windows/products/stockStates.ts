import type { StockState } from '../../api/kestav/products'
import type { Tone } from '../../ui/tones'

/** In the order in which the stock filter offers them. */
export const STOCK_STATE_LABELS: Record<StockState, { label: string; tone: Tone }> = {
  available: { label: 'متوفر', tone: 'success' },
  low: { label: 'منخفض', tone: 'warning' },
  out: { label: 'نفذ المخزون', tone: 'danger' },
}

/** As the server's lists say it. */
export function stockStateOf(quantity: number, lowStock: number): StockState {
  if (quantity <= 0) return 'out'
  return quantity <= lowStock ? 'low' : 'available'
}
