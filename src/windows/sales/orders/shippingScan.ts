import type { OrderRow } from '../../../api/kestav/orders'

/** The order whose waybills are to be recorded. */
export type ShippingScan = {
  /** What was scanned, or the order's number. */
  code: string
  /** Null: the code has yet to be looked up. */
  orderId: number | null
  /** The order's row, when it is on screen. */
  row: OrderRow | null
  /** Opened by hand to type a waybill, not by a scan. */
  receiptMode?: true
}
