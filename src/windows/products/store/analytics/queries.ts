import { queryOptions } from '@tanstack/react-query'
import { storeAnalytics } from '../../../../api/kestav/storeAnalytics'

export type StorePeriod = Parameters<typeof storeAnalytics.dashboard>[0]

export const dashboardQuery = (days: StorePeriod) =>
  queryOptions({ queryKey: ['storeAnalytics', days], queryFn: () => storeAnalytics.dashboard(days) })

export const storeSettingsQuery = queryOptions({
  queryKey: ['storeSettings'],
  queryFn: () => storeAnalytics.settings(),
})
