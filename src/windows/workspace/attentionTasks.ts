import { CloudAlert, Package, PackageOpen } from 'lucide-react'
import type { HrNotification } from '../../api/kestav/hr'
import { HrTargetStore } from '../../navigation/hrTarget'
import { navigateTo } from '../../navigation/navigateTo'
import { canOpenWindow } from '../../navigation/windowAccess'
import { WindowRegistry } from '../../navigation/windowRegistry'
import { SessionStore } from '../../state/session'
import { ShellPanelStore } from '../../state/shellPanels'
import { WindowStore } from '../../state/windows'
import type { Icon } from '../../ui/icon'
import { type AttentionItem, type AttentionSources, attentionItems } from './attention'

export type AttentionTask = AttentionItem & { icon: Icon; open: () => void }

const PLACES: Record<string, { icon: Icon; open: () => void }> = {
  sync: { icon: CloudAlert, open: () => ShellPanelStore.getState().openOfflineSettings() },
  ordered: { icon: WindowRegistry.orders.icon, open: () => navigateTo({ window: 'orders', tab: 'ordered' }) },
  shipping: {
    icon: WindowRegistry.shipping.icon,
    open: () => navigateTo({ window: 'shipping', tab: 'open-manifests' }),
  },
  out: { icon: PackageOpen, open: () => navigateTo({ window: 'products', tab: 'out' }) },
  low: { icon: Package, open: () => navigateTo({ window: 'products', tab: 'low' }) },
}

/** What needs the user, each with the way to where he sees to it. */
export const buildAttentionTasks = (sources: AttentionSources): AttentionTask[] =>
  attentionItems(sources).flatMap((item) => {
    const { notification } = item
    const place = notification
      ? { icon: WindowRegistry.employees.icon, open: () => openNotification(notification) }
      : PLACES[item.id]
    return place ? [{ ...item, ...place }] : []
  })

function openNotification({ tab, person_id, date, month }: HrNotification) {
  if (!canOpenWindow('employees', SessionStore.getState().session)) return
  HrTargetStore.getState().set({ tab, person_id, date, month })
  WindowStore.getState().open('employees')
}
