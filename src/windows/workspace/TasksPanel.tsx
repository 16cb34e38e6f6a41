import { ListChecks } from 'lucide-react'
import { AttentionTaskList } from './AttentionTaskList'
import { buildAttentionTasks } from './attentionTasks'
import type { WorkspaceMeasures } from './useWorkspaceMeasures'
import { WorkspacePanel } from './WorkspacePanel'
import { WorkspaceEmpty, WorkspaceError, WorkspaceSkeleton } from './WorkspaceStates'

const SHOWN = 5

export function TasksPanel({ measures, onAll }: { measures: WorkspaceMeasures; onAll: () => void }) {
  const { sources, attention, attentionFailed, refreshAttention } = measures
  const tasks = buildAttentionTasks(sources)
  const isUnknown = tasks.length === 0 && attention === undefined
  return (
    <WorkspacePanel
      title="يحتاج اهتمامك"
      icon={ListChecks}
      count={attention}
      footer={
        <button type="button" className="k-link" onClick={onAll}>
          عرض كل المهام
        </button>
      }
    >
      <AttentionTaskList tasks={tasks.slice(0, SHOWN)} />
      {isUnknown && (attentionFailed ? <WorkspaceError onRetry={refreshAttention} /> : <WorkspaceSkeleton />)}
      {tasks.length === 0 && !isUnknown && <WorkspaceEmpty text="لا توجد مهام ضمن المصادر المتاحة حالياً." />}
    </WorkspacePanel>
  )
}
