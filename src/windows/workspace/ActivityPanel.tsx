import { Activity } from 'lucide-react'
import { parseDisplayTime } from '../../format'
import { navigateTo } from '../../navigation/navigateTo'
import { WindowRegistry } from '../../navigation/windowRegistry'
import { toast } from '../../state/toasts'
import { HomeItem, withRecord } from './HomeItem'
import { formatRelativeTime } from './relativeTime'
import type { WorkspaceMeasures } from './useWorkspaceMeasures'
import { WorkspacePanel } from './WorkspacePanel'
import { WorkspaceEmpty, WorkspaceError, WorkspaceSkeleton } from './WorkspaceStates'
import type { ActivityRow } from './workspaceApi'

const SHOWN = 4

type ActivityPanelProps = { activity: WorkspaceMeasures['activity']; onAll: () => void }

export function ActivityPanel({ activity, onAll }: ActivityPanelProps) {
  const { data, isError, refetch } = activity
  const rows = data?.value.rows.slice(0, SHOWN)
  return (
    <WorkspacePanel
      title="النشاط الأخير"
      icon={Activity}
      end={
        <button type="button" className="k-link" onClick={onAll}>
          عرض السجل الكامل
        </button>
      }
    >
      {isError && <WorkspaceError onRetry={() => refetch()} />}
      {!isError && !rows && <WorkspaceSkeleton />}
      {rows?.length === 0 && <WorkspaceEmpty text="لا يوجد نشاط حديث لعرضه." />}
      <div>
        {rows?.map((row) => (
          <HomeItem
            key={row.id}
            icon={WindowRegistry[row.target.window].icon}
            title={withRecord(row.title, row.target)}
            hint={`${row.actor && `من قبل ${row.actor} · `}${timeSince(row)}`}
            onOpen={() =>
              row.deleted ? toast.info('حُذف هذا السجل؛ يبقى الحدث محفوظاً للمراجعة') : navigateTo(row.target)
            }
          />
        ))}
      </div>
    </WorkspacePanel>
  )
}

function timeSince({ at }: ActivityRow): string {
  const moment = parseDisplayTime(at)
  return moment ? formatRelativeTime(moment.getTime()) : at
}
