import { Inbox } from 'lucide-react'
import { FormModal } from '../../ui/dialogs/FormModal'
import { AttentionTaskList } from './AttentionTaskList'
import { buildAttentionTasks } from './attentionTasks'
import type { WorkspaceMeasures } from './useWorkspaceMeasures'
import { WorkspaceEmpty, WorkspaceError, WorkspaceSkeleton } from './WorkspaceStates'

/** Everything that needs the user, in one list. */
export function AttentionCentre({ measures, onClose }: { measures: WorkspaceMeasures; onClose: () => void }) {
  const { sources, attention, attentionFailed, refreshAttention } = measures
  const tasks = buildAttentionTasks(sources)
  return (
    <FormModal
      title="مركز المتابعة"
      icon={Inbox}
      className="home-list"
      closeLabel="إغلاق مركز المتابعة"
      firstFocus="close"
      busy={false}
      onClose={onClose}
      footer={
        <button type="button" className="k-btn" onClick={onClose}>
          إغلاق
        </button>
      }
    >
      <div>
        <AttentionTaskList tasks={tasks} onOpen={onClose} />
        {attentionFailed && <WorkspaceError text="تعذر تحميل بعض مصادر المتابعة" onRetry={refreshAttention} />}
        {!attentionFailed && tasks.length === 0 && attention === undefined && <WorkspaceSkeleton />}
        {!attentionFailed && tasks.length === 0 && attention !== undefined && (
          <WorkspaceEmpty text="لا توجد مهام متاحة حالياً." />
        )}
        <p className="home-note">
          المصادر: الطلبات الجديدة، المخزون المنخفض والنافد، مسودات كشوف الشحن، تنبيهات الموظفين المسموحة، وأخطاء
          المزامنة. لا يتكرر العنصر داخل هذه المصادر.
        </p>
      </div>
    </FormModal>
  )
}
