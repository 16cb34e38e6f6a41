import type { QueryKey, UseQueryOptions, UseQueryResult } from '@tanstack/react-query'
import type { Permission } from '../../../shared/session'
import { refreshEvery } from '../../api/queryClient'
import { useHrNotifications } from '../../navigation/hrNotifications'
import { usePermissionKeys } from '../../navigation/windowAccess'
import { WorkspaceStore } from '../../navigation/workspaceStore'
import { ConnectionStore } from '../../state/connection'
import { OfflineStatusStore } from '../../state/offlineStatus'
import { SessionStore, sessionFingerprint } from '../../state/session'
import { useRead } from '../../ui/lists/useRead'
import { type AttentionSources, attentionSum, syncIssuesOf } from './attention'
import { HOME_REFRESH_MS, workspaceQueries } from './queries'

/** Names the user, the scope that he works in and his rights: what one may see is never shown to another. */
function useWorkspaceIdentity(): string {
  const scope = WorkspaceStore((s) => s.scope)
  const fingerprint = SessionStore((s) => sessionFingerprint(s.session))
  return `${scope}:${fingerprint}`
}

export type WorkspaceMeasures = ReturnType<typeof useWorkspaceMeasures>

/** The figures of the home. They are read only while it is shown, and only as far as the user's rights go. */
export function useWorkspaceMeasures(shown: boolean) {
  const ready = WorkspaceStore((s) => s.ready)
  const online = ConnectionStore((s) => s.status === 'online')
  const syncIssues = OfflineStatusStore((s) => syncIssuesOf(s.status))
  const permissions = usePermissionKeys()
  const identity = useWorkspaceIdentity()
  const reading = ready && shown
  const can = (key: Permission) => permissions.includes(key)

  const policy = (permitted: boolean) => ({
    enabled: reading && permitted,
    staleTime: HOME_REFRESH_MS,
    ...refreshEvery(reading && online && HOME_REFRESH_MS),
    placeholderData: undefined,
  })
  const sales = useMeasure(workspaceQueries.sales(identity), policy(can('view_reports')))
  const orders = useMeasure(workspaceQueries.orders(identity), policy(can('can_see_orders')))
  const stock = useMeasure(workspaceQueries.stock(identity), policy(can('can_manage_inventory')))
  const receivables = useMeasure(workspaceQueries.receivables(identity), policy(can('manage_customers')))
  const shipping = useMeasure(workspaceQueries.shipping(identity), policy(can('can_see_shipping')))
  const activity = useMeasure(workspaceQueries.activity(identity), policy(true))
  const { query: hr } = useHrNotifications(reading && can('hr.view'), false)

  const sources: AttentionSources = {
    syncIssues,
    ...(can('can_see_orders') && { orders }),
    ...(can('can_manage_inventory') && { stock }),
    ...(can('can_see_shipping') && { shipping: { data: shipping.data?.value } }),
    // Nobody answers these without a line; what is already there still counts.
    ...(can('hr.view') && (online || hr.data) && { hr: { data: hr.data?.items } }),
  }
  const asked = [
    can('can_see_orders') && orders,
    can('can_manage_inventory') && stock,
    can('can_see_shipping') && shipping,
    can('hr.view') && online && hr,
  ].filter((query) => query !== false)

  return {
    identity,
    online,
    sales,
    orders,
    stock,
    receivables,
    shipping,
    activity,
    sources,
    can,
    attention: attentionSum(sources),
    attentionFailed: asked.some(({ isError }) => isError),
    refreshAttention: () => Promise.all(asked.map((query) => query.refetch())),
  }
}

function useMeasure<Data, Key extends QueryKey>(
  query: UseQueryOptions<Data, Error, Data, Key>,
  policy: Partial<UseQueryOptions<Data, Error, Data, Key>>,
): UseQueryResult<Data> {
  return useRead({ ...query, ...policy })
}
