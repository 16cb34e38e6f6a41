import { Bell, LayoutGrid, Search, Settings } from 'lucide-react'
import { type RefObject, useEffect, useRef } from 'react'
import { usePermittedWindows } from '../../navigation/windowAccess'
import { WindowRegistry } from '../../navigation/windowRegistry'
import { NotificationStore } from '../../state/notifications'
import { ShellPanelStore } from '../../state/shellPanels'
import type { WindowId } from '../../state/windows'
import { Popover } from '../../ui/dialogs/Popover'
import { IconButton } from '../../ui/IconButton'
import { pressedOnce } from '../../ui/keys/pressedOnce'
import { BrandMark } from '../BrandMark'
import { LauncherMount } from '../launcher/LauncherMount'
import { SettingsWindow } from '../settings/SettingsWindow'
import { useHrNotificationsFeed } from '../watchers/useHrNotificationsFeed'
import { BranchScopePicker } from './BranchScopePicker'
import { NotificationsPanel } from './NotificationsPanel'
import { WindowControls } from './WindowControls'
import { WindowNav } from './WindowNav'
import { registerWindowAnchor } from './windowAnchors'

/** The strip by which the user also drags the application's window. */
export function TopNavigationBar() {
  useHrNotificationsFeed()
  const permitted = usePermittedWindows()
  const panel = ShellPanelStore((s) => s.panel)
  const { togglePanel, closePanel, setPaletteOpen } = ShellPanelStore.getState()
  const launcher = useRef<HTMLButtonElement>(null)
  useLauncherAnchors(permitted, launcher)
  const shownWindows = permitted.filter((id) => !WindowRegistry[id].moreOnly)

  return (
    <header className="k-topbar">
      <BrandMark />
      <WindowNav windows={shownWindows} />
      <div className="k-topbar-end">
        <IconButton
          ref={launcher}
          label="المزيد"
          aria-haspopup="dialog"
          aria-expanded={panel === 'more'}
          onClick={pressedOnce(() => togglePanel('more'))}
        >
          <LayoutGrid className="i" />
        </IconButton>
        <LauncherMount open={panel === 'more'} anchor={launcher} onClose={closePanel} />
        <BranchScopePicker />
        <IconButton label="بحث سريع (Ctrl+K)" onClick={() => setPaletteOpen(true)}>
          <Search className="i" />
        </IconButton>
        <NotificationBell />
        <IconButton label="الإعدادات" aria-expanded={panel === 'settings'} onClick={() => togglePanel('settings')}>
          <Settings className="i" />
        </IconButton>
        <SettingsWindow open={panel === 'settings'} onClose={closePanel} />
        <span className="rule" />
        <WindowControls />
      </div>
    </header>
  )
}

/** Windows without a button of their own grow out of the launcher's. */
function useLauncherAnchors(permitted: WindowId[], launcher: RefObject<HTMLElement | null>) {
  useEffect(() => {
    const windows = permitted.filter((id) => WindowRegistry[id].moreOnly)
    for (const id of windows) registerWindowAnchor(id, launcher.current)
    return () => {
      for (const id of windows) registerWindowAnchor(id, null)
    }
  }, [permitted, launcher])
}

function NotificationBell() {
  const open = ShellPanelStore((s) => s.panel === 'notifications')
  const unread = NotificationStore((s) => s.unread)
  const bell = useRef<HTMLButtonElement>(null)

  /** Read is what the user has had in front of them: the count goes when the list closes, not when it opens. */
  function close() {
    ShellPanelStore.getState().closePanel()
    NotificationStore.getState().markAllRead()
  }

  return (
    <>
      <IconButton
        ref={bell}
        label="الإشعارات"
        aria-expanded={open}
        onClick={pressedOnce(() => (open ? close() : ShellPanelStore.getState().togglePanel('notifications')))}
      >
        <Bell className="i" />
        {unread > 0 && <span className="badge">{unread > 9 ? '9+' : unread}</span>}
      </IconButton>
      <Popover open={open} onClose={close} anchor={bell} label="الإشعارات" width={340}>
        <NotificationsPanel />
      </Popover>
    </>
  )
}
