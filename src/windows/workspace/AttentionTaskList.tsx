import type { AttentionTask } from './attentionTasks'
import { HomeItem } from './HomeItem'

type AttentionTaskListProps = { tasks: readonly AttentionTask[]; onOpen?: () => void }

/** `onOpen` is called before the task leads away. */
export const AttentionTaskList = ({ tasks, onOpen }: AttentionTaskListProps) => (
  <div>
    {tasks.map(({ id, open, icon, title, hint, count, tone }) => (
      <HomeItem
        key={id}
        {...{ icon, title, hint, count, tone }}
        onOpen={() => {
          onOpen?.()
          open()
        }}
      />
    ))}
  </div>
)
