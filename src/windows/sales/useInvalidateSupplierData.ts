import { useQueryClient } from '@tanstack/react-query'
import { posQueries } from './pos/queries'

const SUPPLIER_DATA = [['suppliers'], ['purchases'], ['reports'], posQueries.bootstrap.queryKey]

/** For after a write to a supplier's account: ends once everything that shows it is up to date. */
export function useInvalidateSupplierData(): () => Promise<unknown> {
  const client = useQueryClient()
  return () => Promise.all(SUPPLIER_DATA.map((queryKey) => client.invalidateQueries({ queryKey })))
}
