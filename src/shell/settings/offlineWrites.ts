import { useMutation, useQueryClient } from '@tanstack/react-query'
import type { OfflineStatus } from '../../../shared/offline'
import { type DesktopBridge, desktopBridge, isDesktop } from '../../api/bridge'
import { OfflineStatusStore } from '../../state/offlineStatus'

type OfflineGroup = DesktopBridge['offline']

/** An installed host may be older than the page and lack the operation. */
function offlineOperation<Name extends keyof OfflineGroup>(name: Name, missing: string): OfflineGroup[Name] {
  const group: Partial<OfflineGroup> | undefined = isDesktop() ? desktopBridge().offline : undefined
  const operation = group?.[name]
  if (!operation) throw new Error(missing)
  return operation as OfflineGroup[Name]
}

/** An order to the host's local store; its answer is the new state. `changesData`: what is on screen may be old now. */
function useOfflineWrite<Argument = void>(send: (argument: Argument) => Promise<OfflineStatus>, changesData = true) {
  const client = useQueryClient()
  return useMutation({
    mutationFn: async (argument: Argument) => send(argument),
    onSuccess: (status) => {
      OfflineStatusStore.getState().set(status)
      if (changesData) void client.invalidateQueries()
    },
  })
}

/** True drops an unfinished download and begins a new one. */
export const useDownloadSnapshot = () =>
  useOfflineWrite((restart: boolean) =>
    offlineOperation('downloadSnapshot', 'حدّث التطبيق لتفعيل تنزيل النسخة المحلية.')(restart),
  )

/** Sends a saved request of the device's quota again, or gives back what the device has not used. */
export const useSettleQuota = () =>
  useOfflineWrite((hasSavedRequest: boolean) => {
    const name = hasSavedRequest ? 'resumeStockRequest' : 'returnStock'
    return offlineOperation(name, 'حدّث التطبيق لتفعيل حصة المخزون.')()
  }, false)

/** With an operation's id: that refused operation is sent again as well. */
export const useSynchronize = () =>
  useOfflineWrite((id: string | null) => {
    const missing = 'حدّث برنامج KESTAV لتفعيل التخزين المحلي.'
    return id === null ? offlineOperation('synchronize', missing)() : offlineOperation('retry', missing)(id)
  })

export const useDiscardRefused = () =>
  useOfflineWrite((id: string) => offlineOperation('discardHR', 'حدّث التطبيق لمراجعة الطلب المحلي')(id))
