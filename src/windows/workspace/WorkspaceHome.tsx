import { useEffect, useState } from 'react'
import { runQuickAction } from '../../navigation/navigateTo'
import { canRunQuickAction, QUICK_ACTION_ICONS, QUICK_ACTION_LABELS } from '../../navigation/quickActions'
import { usePermissionKeys } from '../../navigation/windowAccess'
import { WorkspaceStore } from '../../navigation/workspaceStore'
import { SessionStore } from '../../state/session'
import { WindowStore } from '../../state/windows'

/** What shows while no window is open. */
export function WorkspaceHome() {
  const covered = WindowStore((s) => s.active !== null)
  return (
    <main
      className="k-home"
      dir="rtl"
      aria-label="الرئيسية"
      data-covered={covered}
      aria-hidden={covered}
      inert={covered}
    >
      <div className="in">
        <Welcome shown={!covered} />
        <div className="k-three">
          <QuickActions />
        </div>
      </div>
    </main>
  )
}

function Welcome({ shown }: { shown: boolean }) {
  const tenant = SessionStore((s) => s.session?.tenant)
  const isMorning = useClock(shown).getHours() < 12
  return (
    <section className="k-welcome">
      <div>
        <p className="over">مساحة العمل · KESTAV</p>
        <h1>
          <span className="k-wave" aria-hidden="true">
            👋
          </span>
          {isMorning ? 'صباح الخير' : 'أهلاً بك'} في {tenant?.name || tenant?.slug || 'KESTAV'}
        </h1>
        <p className="k-soft">كل شيء جاهز، من وين تحب تبدأ اليوم؟</p>
      </div>
    </section>
  )
}

function useClock(running: boolean): Date {
  const [now, setNow] = useState(() => new Date())
  useEffect(() => {
    if (!running) return
    setNow(new Date())
    const timer = setInterval(() => setNow(new Date()), 60_000)
    return () => clearInterval(timer)
  }, [running])
  return now
}

function QuickActions() {
  // Which actions run follows from the session's rights.
  usePermissionKeys()
  const actions = WorkspaceStore((s) => s.prefs.actions).filter(canRunQuickAction)
  return (
    <section className="k-panel k-card" aria-label="ابدأ العمل">
      <header>
        <h2>ابدأ العمل</h2>
      </header>
      <div className="k-quick">
        {actions.map((action) => {
          const ActionIcon = QUICK_ACTION_ICONS[action]
          return (
            <button key={action} type="button" onClick={() => runQuickAction(action)}>
              <ActionIcon className="i" />
              {QUICK_ACTION_LABELS[action]}
            </button>
          )
        })}
      </div>
    </section>
  )
}
