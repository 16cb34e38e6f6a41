import { queryOptions, skipToken } from '@tanstack/react-query'
import { type SupplierListRequest, suppliers } from '../../../api/kestav/suppliers'
import { useRead } from '../../../ui/lists/useRead'

/** Rights may go while the window is open. */
export const useSupplierList = (request: SupplierListRequest, enabled: boolean) =>
  useRead({ queryKey: ['suppliers', 'page', request], queryFn: () => suppliers.list(request), enabled })

/** Shows nothing of the last supplier while another's account loads. */
export const useSupplierAccount = (id: number | null, enabled: boolean) =>
  useRead({
    queryKey: ['suppliers', 'details', id],
    queryFn: enabled && id !== null ? () => suppliers.details(id) : skipToken,
    placeholderData: undefined,
  })

export const saleProductsQuery = (text: string) =>
  queryOptions({
    queryKey: ['suppliers', 'sale-products', text],
    queryFn: () => suppliers.saleProducts(text),
    staleTime: 0,
    placeholderData: undefined,
  })
