import { History } from 'lucide-react'
import { navigateTo } from '../../navigation/navigateTo'
import { canOpenWindow } from '../../navigation/windowAccess'
import { WindowRegistry } from '../../navigation/windowRegistry'
import { WorkspaceStore } from '../../navigation/workspaceStore'
import { SessionStore } from '../../state/session'
import { HomeItem, withRecord } from './HomeItem'
import { formatRelativeTime } from './relativeTime'
import { WorkspacePanel } from './WorkspacePanel'
import { WorkspaceEmpty } from './WorkspaceStates'

const SHOWN = 4

/** The places where the user was last. */
export function ResumePanel({ canRestore, onRestore }: { canRestore: boolean; onRestore: () => void }) {
  const session = SessionStore((s) => s.session)
  const recent = WorkspaceStore((s) => s.recent).filter(({ target }) => canOpenWindow(target.window, session))
  return (
    <WorkspacePanel
      title="أكمل من حيث توقفت"
      icon={History}
      footer={
        <button type="button" className="k-link" disabled={!canRestore} onClick={onRestore}>
          استعادة جلسة العمل
        </button>
      }
    >
      {recent.length === 0 && <WorkspaceEmpty text="ابدأ العمل وستظهر هنا آخر الأقسام التي استخدمتها." />}
      <div>
        {recent.slice(0, SHOWN).map(({ target, at }) => (
          <HomeItem
            key={target.window}
            icon={WindowRegistry[target.window].icon}
            title={withRecord(WindowRegistry[target.window].title, target)}
            hint={`آخر مشاهدة · ${formatRelativeTime(at)}`}
            onOpen={() => navigateTo(target)}
          />
        ))}
      </div>
    </WorkspacePanel>
  )
}
