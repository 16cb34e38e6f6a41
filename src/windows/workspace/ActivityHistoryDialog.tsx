import { Activity } from 'lucide-react'
import { useLayoutEffect, useRef, useState } from 'react'
import { formatDateTime } from '../../format'
import { navigateTo } from '../../navigation/navigateTo'
import { WindowRegistry } from '../../navigation/windowRegistry'
import { toast } from '../../state/toasts'
import { BusyButton } from '../../ui/BusyButton'
import { FormModal } from '../../ui/dialogs/FormModal'
import { useRead } from '../../ui/lists/useRead'
import { HomeItem, withRecord } from './HomeItem'
import { HOME_REFRESH_MS, workspaceQueries } from './queries'
import { WorkspaceEmpty, WorkspaceError, WorkspaceSkeleton } from './WorkspaceStates'
import type { ActivityRow } from './workspaceApi'

type ActivityHistoryDialogProps = { identity: string; shown: boolean; onClose: () => void }

/** Who did what, back to the first day. */
export function ActivityHistoryDialog({ identity, shown, onClose }: ActivityHistoryDialogProps) {
  const [passed, setPassed] = useState<readonly ActivityRow[]>([])
  const before = passed.at(-1)?.id ?? 0
  const page = useRead({
    ...workspaceQueries.activity(identity, before),
    enabled: shown,
    staleTime: HOME_REFRESH_MS,
    placeholderData: undefined,
  })
  const { isPending } = page
  const rows = [...passed, ...(page.data?.value.rows ?? [])]
  const list = useRef<HTMLDivElement>(null)
  // Older rows follow below what is in view: the reader goes on from the last one that he had.
  // biome-ignore lint/correctness/useExhaustiveDependencies: once when they are asked for, once when they are there
  useLayoutEffect(() => {
    if (passed.length > 0) list.current?.children[passed.length - 1]?.scrollIntoView({ block: 'start' })
  }, [passed.length, isPending])

  function open({ deleted, target }: ActivityRow) {
    if (deleted) {
      toast.info('هذا السجل محذوف')
      return
    }
    onClose()
    navigateTo(target)
  }
  return (
    <FormModal
      title="سجل النشاط"
      icon={Activity}
      className="home-list"
      closeLabel="إغلاق سجل النشاط"
      firstFocus="close"
      busy={false}
      onClose={onClose}
      footer={
        <>
          {(page.data?.value.has_more ?? passed.length > 0) && !page.isError && (
            <BusyButton className="k-btn" busy={isPending} busyLabel="جارٍ التحميل…" onClick={() => setPassed(rows)}>
              عرض الأقدم
            </BusyButton>
          )}
          <button type="button" className="k-btn" onClick={onClose}>
            إغلاق
          </button>
        </>
      }
    >
      <div ref={list}>
        {rows.map((row) => (
          <HomeItem
            key={row.id}
            icon={WindowRegistry[row.target.window].icon}
            title={withRecord(row.title, row.target)}
            hint={`${row.actor} · ${formatDateTime(row.at)}`}
            onOpen={() => open(row)}
          />
        ))}
        {isPending && <WorkspaceSkeleton />}
        {page.isError && <WorkspaceError onRetry={() => page.refetch()} />}
        {page.isSuccess && rows.length === 0 && <WorkspaceEmpty text="لا يوجد نشاط حديث لعرضه." />}
      </div>
    </FormModal>
  )
}
