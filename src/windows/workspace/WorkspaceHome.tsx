import { SlidersHorizontal } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { canOpenWindow } from '../../navigation/windowAccess'
import type { HomeSection } from '../../navigation/workspacePreferences'
import { WorkspaceStore } from '../../navigation/workspaceStore'
import { SessionStore } from '../../state/session'
import { WindowStore } from '../../state/windows'
import { ConfirmDialog } from '../../ui/dialogs/ConfirmDialog'
import { WindowShownContext } from '../../ui/windowShown'
import { ActivityHistoryDialog } from './ActivityHistoryDialog'
import { ActivityPanel } from './ActivityPanel'
import { AttentionCentre } from './AttentionCentre'
import './home.css'
import { MetricRow } from './MetricRow'
import { QuickActionsPanel } from './QuickActionsPanel'
import { ResumePanel } from './ResumePanel'
import { restoreSession } from './restoreSession'
import { TasksPanel } from './TasksPanel'
import { useWorkspaceMeasures } from './useWorkspaceMeasures'
import { WelcomeBlock } from './WelcomeBlock'
import { WorkspaceAssistantPanel } from './WorkspaceAssistantPanel'
import { WorkspaceCustomizeDialog } from './WorkspaceCustomizeDialog'

const METRICS: readonly HomeSection[] = ['sales', 'orders', 'attention', 'receivables']
const PANELS: readonly HomeSection[] = ['quick', 'tasks', 'resume']
const BOTTOM: readonly HomeSection[] = ['activity', 'assistant']

type HomeDialog = 'customize' | 'attention' | 'activity' | 'restore'

/** What shows while no window is open. It stays mounted behind the windows, and does nothing there. */
export function WorkspaceHome() {
  const shown = WindowStore((s) => s.active === null)
  const now = useClock(shown)
  const measures = useWorkspaceMeasures(shown)
  const { identity, online } = measures
  const prefs = WorkspaceStore((s) => s.prefs)
  const ready = WorkspaceStore((s) => s.ready)
  const session = SessionStore((s) => s.session)
  const places = WorkspaceStore((s) => s.saved).filter(({ window }) => canOpenWindow(window, session))
  const [dialog, setDialog] = useState<HomeDialog | null>(null)
  const close = () => setDialog(null)
  const restore = { canRestore: places.length > 0, onRestore: () => setDialog('restore') }

  const panels: Partial<Record<HomeSection, ReactNode>> = {
    quick: <QuickActionsPanel key="quick" identity={identity} onCustomize={() => setDialog('customize')} />,
    tasks: <TasksPanel key="tasks" measures={measures} onAll={() => setDialog('attention')} />,
    resume: <ResumePanel key="resume" {...restore} />,
    activity: <ActivityPanel key="activity" activity={measures.activity} onAll={() => setDialog('activity')} />,
    // A question belongs to who typed it.
    assistant: ready && <WorkspaceAssistantPanel key={identity} />,
  }
  const place = (section: HomeSection) => (prefs.order.includes(section) ? prefs.order.indexOf(section) : 99)
  const chosen = (row: readonly HomeSection[]) =>
    row.filter((section) => prefs.visible.includes(section)).sort((a, b) => place(a) - place(b))
  const rowOf = (row: readonly HomeSection[]) => {
    const content = chosen(row).map((section) => panels[section])
    return content.length > 0 && <div className="home-row">{content}</div>
  }

  return (
    <WindowShownContext value={shown}>
      <main
        className="k-home"
        dir="rtl"
        aria-label="الرئيسية"
        data-covered={!shown}
        data-compact={prefs.compact}
        aria-hidden={!shown}
        inert={!shown}
      >
        <div className="in">
          <WelcomeBlock now={now} {...restore} />
          <MetricRow sections={chosen(METRICS)} measures={measures} onAttention={() => setDialog('attention')} />
          <div className="k-toolbar home-tools">
            <span className="k-faint k-grow">
              {online ? 'المؤشرات ضمن صلاحيات حسابك ونطاق العمل الحالي' : 'آخر بيانات محفوظة · قد تختلف عن الخادم'}
            </span>
            <button type="button" className="k-btn quiet sm" onClick={() => setDialog('customize')}>
              <SlidersHorizontal className="i" />
              تخصيص مساحة العمل
            </button>
          </div>
          {rowOf(PANELS)}
          {rowOf(BOTTOM)}
        </div>
      </main>
      {dialog === 'customize' && <WorkspaceCustomizeDialog onClose={close} />}
      {dialog === 'attention' && <AttentionCentre measures={measures} onClose={close} />}
      {dialog === 'activity' && (
        <ActivityHistoryDialog key={identity} identity={identity} shown={shown} onClose={close} />
      )}
      <ConfirmDialog
        open={dialog === 'restore'}
        title="استعادة جلسة العمل"
        message={`يمكن استعادة ${places.length} قسم ضمن حسابك وفرعك الحالي. تُستعاد الفلاتر والسجلات المدعومة فقط؛ المسودات المالية تعتمد على نظام الاسترداد الخاص بكل قسم.`}
        confirmLabel="استعادة الجلسة"
        busy={false}
        onClose={close}
        onConfirm={() => {
          close()
          restoreSession(places)
        }}
      />
    </WindowShownContext>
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
