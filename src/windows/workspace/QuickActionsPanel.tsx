import { Zap } from 'lucide-react'
import { useState } from 'react'
import { runQuickAction } from '../../navigation/navigateTo'
import { canRunQuickAction, QUICK_ACTION_ICONS, QUICK_ACTION_LABELS } from '../../navigation/quickActions'
import { WindowRegistry } from '../../navigation/windowRegistry'
import type { QuickAction } from '../../navigation/workspacePreferences'
import { WorkspaceStore } from '../../navigation/workspaceStore'
import { ConnectionStore } from '../../state/connection'
import { toast } from '../../state/toasts'
import { pressedOnce } from '../../ui/keys/pressedOnce'
import { findPinSuggestion } from './pinSuggestion'
import { WorkspacePanel } from './WorkspacePanel'
import { WorkspaceEmpty } from './WorkspaceStates'

/** These have a way of their own without a line. */
const WORK_OFFLINE: readonly QuickAction[] = ['search', 'sale', 'order', 'audit']

type QuickActionsPanelProps = { identity: string; onCustomize: () => void }

export function QuickActionsPanel({ identity, onCustomize }: QuickActionsPanelProps) {
  const online = ConnectionStore((s) => s.status === 'online')
  const actions = WorkspaceStore((s) => s.prefs.actions).filter(canRunQuickAction)
  return (
    <WorkspacePanel
      title="ابدأ العمل"
      icon={Zap}
      footer={
        <button type="button" className="k-link" onClick={onCustomize}>
          تخصيص الإجراءات
        </button>
      }
    >
      {actions.length === 0 && <WorkspaceEmpty text="اختر الإجراءات المناسبة من التخصيص." />}
      <div className="k-quick">
        {actions.map((action) => {
          const ActionIcon = QUICK_ACTION_ICONS[action]
          const disabled = !online && !WORK_OFFLINE.includes(action)
          return (
            <button
              key={action}
              type="button"
              disabled={disabled}
              title={disabled ? 'هذا الإجراء يحتاج اتصالاً بالخادم' : undefined}
              onClick={() => runQuickAction(action)}
            >
              <ActionIcon className="i" />
              {QUICK_ACTION_LABELS[action]}
            </button>
          )
        })}
      </div>
      <PinOffer identity={identity} />
    </WorkspacePanel>
  )
}

/** Offers a shortcut to a window that is opened again and again. */
function PinOffer({ identity }: { identity: string }) {
  const prefs = WorkspaceStore((s) => s.prefs)
  const visits = WorkspaceStore((s) => s.visits)
  const dismissed = WorkspaceStore((s) => s.dismissed)
  /** Put off until the application is started again. */
  const [deferred, setDeferred] = useState<readonly string[]>([])
  const keyOf = (window: string) => `${identity}:${window}`
  const offer =
    prefs.suggestions &&
    findPinSuggestion({ visits, dismissed }, prefs.actions, (window) => deferred.includes(keyOf(window)))
  if (!offer) return null
  const { window, action } = offer

  function pin() {
    const saved = WorkspaceStore.getState().configure({ ...prefs, actions: [...prefs.actions, action] })
    if (!saved) toast.error('تعذر حفظ الاختصار')
  }
  return (
    <div className="home-offer" role="status">
      <p>تستخدم {WindowRegistry[window].navLabel} كثيراً؛ تثبيت اختصار؟</p>
      <button type="button" className="k-link" onClick={pressedOnce(pin)}>
        تثبيت
      </button>
      <button type="button" className="k-link" onClick={pressedOnce(() => setDeferred([...deferred, keyOf(window)]))}>
        لاحقاً
      </button>
      <button type="button" className="k-link" onClick={pressedOnce(() => WorkspaceStore.getState().dismiss(window))}>
        عدم الاقتراح مجدداً
      </button>
    </div>
  )
}
