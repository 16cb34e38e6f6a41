import { ClipboardList } from 'lucide-react'
import type { AuditSession, AuditStatus } from '../../../../shared/inventoryAudit'
import { formatDateTime, formatNumber } from '../../../format'
import { useTimeFormat } from '../../../state/timeFormat'
import { EmptyState } from '../../../ui/EmptyState'
import { FailedState } from '../../../ui/FailedState'
import { Pager } from '../../../ui/lists/Pager'
import { usePageInRange } from '../../../ui/lists/usePageInRange'
import { StatusPill } from '../../../ui/StatusPill'
import { failureMessage } from '../../../ui/writes/failures'
import { AUDIT_STATUS_LABELS, auditStatusTone } from './auditWords'
import type { useAuditSessions } from './queries'

type SessionHistoryProps = {
  list: ReturnType<typeof useAuditSessions>
  paging: { page: number; pageSize: number; onPage: (page: number) => void; onPageSize: (size: number) => void }
  disabled: boolean
  onOpen: (session: AuditSession) => void
}

export function SessionHistory({ list, paging, disabled, onOpen }: SessionHistoryProps) {
  useTimeFormat()
  const { data, isPlaceholderData } = list
  const failure = list.error
  usePageInRange(paging.page, isPlaceholderData ? undefined : data?.total_pages, paging.onPage)
  return (
    <>
      <div className="flex-none">
        <h3 className="text-md font-semibold">جلسات الجرد السابقة</h3>
        <p className="k-faint text-xs">
          افتح الجلسة لمتابعتها أو تعديل أعدادها أثناء الجرد؛ الجلسة المرحلة تعرض سجلها فقط.
        </p>
      </div>
      <div className="k-panel audit-list">
        {!data && !failure && (
          <p className="k-state" role="status">
            جارٍ تحميل السجل…
          </p>
        )}
        {failure && <FailedState message={failureMessage(failure)} onRetry={() => void list.refetch()} />}
        {data?.items.length === 0 && (
          <EmptyState icon={ClipboardList} title="ابدأ جلسة جديدة؛ نتائج العد وسجلها تنحفظ هنا." />
        )}
        <div>
          {data?.items.map((session) => (
            <SessionRow key={session.id} session={session} disabled={disabled} onOpen={() => onOpen(session)} />
          ))}
        </div>
      </div>
      {data && <Pager {...paging} totalPages={data.total_pages} total={data.total} noun="جلسة" />}
    </>
  )
}

const openingWord = (status: AuditStatus) =>
  status === 'counting' ? 'متابعة وتعديل' : status === 'paused' ? 'فتح واستئناف' : 'عرض الجلسة'

type SessionRowProps = { session: AuditSession; disabled: boolean; onOpen: () => void }

const SessionRow = ({ session, disabled, onOpen }: SessionRowProps) => (
  <button type="button" className="k-item flex-wrap" disabled={disabled} onClick={onOpen}>
    <span className="k-grow basis-60">
      <b className="k-cut" title={session.title}>
        <bdi dir="ltr">{session.number}</bdi> {session.title}
      </b>
      <small className="k-cut">
        {session.locations.map(({ name }) => name).join('، ')} · {session.created_by_name}
      </small>
    </span>
    <time className="k-faint text-xs whitespace-nowrap">
      <bdi>{formatDateTime(session.created_at)}</bdi>
    </time>
    <span className="min-w-24 text-center whitespace-nowrap">
      <bdi dir="ltr">
        {formatNumber(session.stats.counted)} / {formatNumber(session.stats.planned)}
      </bdi>{' '}
      صنف
    </span>
    <StatusPill label={AUDIT_STATUS_LABELS[session.status]} tone={auditStatusTone(session.status)} />
    <span className="k-link w-24">{openingWord(session.status)}</span>
  </button>
)
