import type { QueryClient } from '@tanstack/react-query'

/**
 * The first word of every cache key: what belongs to one area of the server is refreshed together. A family that isn't
 * listed here can't be refreshed by mistake of a letter.
 */
export type QueryFamily =
  | 'branch-cash'
  | 'branches'
  | 'catalog'
  | 'customer-recovery'
  | 'customers'
  | 'distribution'
  | 'expenses'
  | 'finance'
  | 'hr'
  | 'inventory-activity'
  | 'inventory-audit'
  | 'offline'
  | 'orders'
  | 'permissions'
  | 'pos'
  | 'pricing'
  | 'productLinks'
  | 'products'
  | 'purchases'
  | 'reports'
  | 'shipping'
  | 'stock-operations'
  | 'stock-recovery'
  | 'storage-locations'
  | 'storeAnalytics'
  | 'storeSettings'
  | 'suppliers'
  | 'workspace'

/** Keys of no family are read again by those who own them. */
type OwnKey = 'assistant' | 'desktop' | 'display-preferences' | 'kestav' | 'local-assistant'

declare module '@tanstack/react-query' {
  interface Register {
    queryKey: readonly [QueryFamily | OwnKey, ...unknown[]]
  }
}

/** Reads again what is shown of these families, and the rest when it is next shown. It never fails. */
export const refresh = (client: QueryClient, families: readonly QueryFamily[]): Promise<unknown> =>
  Promise.all(families.map((family) => client.invalidateQueries({ queryKey: [family] })))
