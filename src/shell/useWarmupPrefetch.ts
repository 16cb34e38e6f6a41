import { useQueryClient } from '@tanstack/react-query'
import { useEffect } from 'react'
import { orders } from '../api/kestav/orders'
import type { WindowId } from '../state/windows'

const WARMUP_DELAY_MS = 1_500

/** Fetches what the busiest windows ask for first, so that they open with data. */
export function useWarmupPrefetch(windows: WindowId[]) {
  const client = useQueryClient()
  useEffect(() => {
    const timer = setTimeout(() => {
      if (windows.includes('orders')) {
        void client.prefetchQuery({ queryKey: ['orders', 'lookups'], queryFn: () => orders.lookups() })
      }
    }, WARMUP_DELAY_MS)
    return () => clearTimeout(timer)
  }, [windows, client])
}
