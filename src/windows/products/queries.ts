import { queryOptions, skipToken } from '@tanstack/react-query'
import { type ProductListRequest, products } from '../../api/kestav/products'

export const productListQuery = (request: ProductListRequest) =>
  queryOptions({ queryKey: ['products', 'list', request], queryFn: () => products.list(request) })

/** Shows nothing of an earlier product while another loads. */
export const productDetailsQuery = (id: number | null) =>
  queryOptions({
    queryKey: ['products', 'details', id ?? 0],
    queryFn: id === null ? skipToken : () => products.details(id),
    placeholderData: undefined,
  })

export const productMovementsQuery = (id: number) =>
  queryOptions({
    queryKey: ['products', 'movements', id],
    queryFn: () => products.movements(id),
    placeholderData: undefined,
  })
