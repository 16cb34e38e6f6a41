import { useQuery } from '@tanstack/react-query'
import { useEffect, useRef } from 'react'
import { desktopBridge, isDesktop } from '../../api/bridge'
import { orders } from '../../api/kestav/orders'
import { refreshEvery } from '../../api/queryClient'
import { WorkspaceStore } from '../../navigation/workspaceStore'
import { ConnectionStore } from '../../state/connection'
import { NotificationStore } from '../../state/notifications'
import { SessionStore, sessionFingerprint, usePermission } from '../../state/session'
import { workspaceQueries } from '../../windows/workspace/queries'

const ORDERS_POLL_MS = 30_000
const STOCK_POLL_MS = 60_000

/** Tells of new orders and of stock that runs out, whatever window is open. */
export function useOperationsAlerts() {
  const session = SessionStore((s) => s.session)
  const online = ConnectionStore((s) => s.status === 'online')
  const active = isDesktop() && Boolean(desktopBridge().lifecycle) && online && session !== null
  // Equal texts are the same session, however often it is read again.
  const sessionText = JSON.stringify(session)
  const newest = useNewestOrder(active, sessionText)
  const stock = useStockFigures(active)

  /** The newest order already seen. Declared before the effects below, so that a new session starts afresh. */
  const seen = useRef<number | null>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another session sees other orders and stock
  useEffect(
    () => () => {
      seen.current = null
      NotificationStore.getState().clearOperations()
    },
    [sessionText],
  )

  useEffect(() => {
    const id = newest?.rows[0]?.id
    if (id === undefined) return
    if (seen.current !== null && id > seen.current) {
      NotificationStore.getState().add({
        group: 'operations',
        tone: 'info',
        title: 'وصل طلب جديد',
        body: `آخر طلب ظاهر لحسابك: #${id}؛ افتح الطلبات لمراجعته.`,
        windowTarget: 'orders',
      })
    }
    seen.current = id
  }, [newest])

  useEffect(() => {
    if (!stock) return
    const { low, out } = stock
    NotificationStore.getState().replaceOperations(
      low + out === 0
        ? []
        : [
            {
              group: 'operations',
              key: `stock:${low}:${out}`,
              tone: 'warning',
              title: 'تنبيه المخزون',
              body: `${low} منتج منخفض المخزون و${out} نافد ضمن نطاق حسابك.`,
              windowTarget: 'products',
              at: Date.now(),
            },
          ],
    )
  }, [stock])
}

function useNewestOrder(active: boolean, sessionText: string) {
  const canSeeOrders = usePermission('can_see_orders')
  const { data, isPlaceholderData } = useQuery({
    queryKey: ['desktop', 'alerts', 'orders', sessionText],
    queryFn: () => orders.list({ tab: 'all', page: 1, pageSize: 1, sortField: 'order_id', sortDir: 'desc' }),
    enabled: active && canSeeOrders,
    ...refreshEvery(ORDERS_POLL_MS),
  })
  return isPlaceholderData ? undefined : data
}

function useStockFigures(active: boolean) {
  const canManage = usePermission('can_manage_inventory')
  const scope = WorkspaceStore((s) => s.scope)
  const fingerprint = SessionStore((s) => sessionFingerprint(s.session))
  const { data, isPlaceholderData } = useQuery({
    ...workspaceQueries.stock(`${scope}:${fingerprint}`),
    enabled: active && canManage && scope !== '',
    ...refreshEvery(STOCK_POLL_MS),
  })
  return isPlaceholderData ? undefined : data
}
