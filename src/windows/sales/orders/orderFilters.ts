import type { OrderApiFilters } from '../../../api/kestav/orders'

/** What the filter panel holds; an empty text filters nothing. */
export type OrderFilters = {
  city: string
  shipping: string
  /** "none" finds the orders that nobody carries. */
  agent: string
  dateFrom: string
  dateTo: string
  amountMin: string
  amountMax: string
}

export const EMPTY_ORDER_FILTERS: OrderFilters = {
  city: '',
  shipping: '',
  agent: '',
  dateFrom: '',
  dateTo: '',
  amountMin: '',
  amountMax: '',
}

const amount = (digits: string) => (digits === '' ? undefined : Number(digits))

export const orderFiltersToApi = (filters: OrderFilters): OrderApiFilters => ({
  cities: filters.city ? [filters.city] : undefined,
  shipping: filters.shipping || undefined,
  deliveryAgent: filters.agent || undefined,
  dateFrom: filters.dateFrom || undefined,
  dateTo: filters.dateTo || undefined,
  amountMin: amount(filters.amountMin),
  amountMax: amount(filters.amountMax),
})
