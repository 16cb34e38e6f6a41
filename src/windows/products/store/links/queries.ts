import { queryOptions, skipToken } from '@tanstack/react-query'
import { recommendations } from '../../../../api/kestav/recommendations'

export const relationsQuery = (productId: number | undefined) =>
  queryOptions({
    queryKey: ['productLinks', 'relations', productId ?? 0],
    queryFn: async () => (await recommendations.relations(productId)).rows,
    placeholderData: undefined,
  })

export const bundlesQuery = queryOptions({
  queryKey: ['productLinks', 'bundles'],
  queryFn: async () => (await recommendations.bundles()).rows,
})

export const customerViewQuery = (productId: number | undefined) =>
  queryOptions({
    queryKey: ['productLinks', 'preview', productId ?? 0],
    queryFn: productId === undefined ? skipToken : () => recommendations.preview(productId),
    placeholderData: undefined,
  })
