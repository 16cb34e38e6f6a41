import { ClockCheck } from 'lucide-react'
import { useState } from 'react'
import type { AttendanceCorrection } from '../../../api/kestav/hr'
import { ConnectionStore } from '../../../state/connection'
import { FormModal } from '../../../ui/dialogs/FormModal'
import { useRead } from '../../../ui/lists/useRead'
import { Sentence } from '../../../ui/Sentence'
import { FailureNote } from '../../../ui/writes/FailureNote'
import type { HrActionDescriptor, OpenHrAction } from '../actions/hrAction'
import { HrStatusPill } from '../HrStatusPill'
import { formatHrTime } from '../hrTime'
import { PageTurner } from '../PageTurner'
import { hrQueries } from '../queries'

const decision = (
  { id, version, person_name }: AttendanceCorrection,
  status: 'approved' | 'rejected',
): HrActionDescriptor => ({
  title: status === 'approved' ? 'اعتماد تصحيح الحضور' : 'رفض تصحيح الحضور',
  subject: person_name,
  action: 'attendance.correction_decide',
  payload: { correction_id: id, version, status },
  fields: [{ name: 'reason', label: 'سبب القرار', required: true }],
})

type AttendanceCorrectionsDialogProps = { canDecide: boolean; onAction: OpenHrAction; onClose: () => void }

/** Who asks for a working day to be recorded differently. */
export function AttendanceCorrectionsDialog({ canDecide, onAction, onClose }: AttendanceCorrectionsDialogProps) {
  const online = ConnectionStore((s) => s.status === 'online')
  const [page, setPage] = useState(1)
  const { data, error, isLoading, isPlaceholderData } = useRead({ ...hrQueries.corrections(page), enabled: online })
  return (
    <FormModal title="طلبات تصحيح الحضور" icon={ClockCheck} busy={false} firstFocus="close" onClose={onClose}>
      {!online && (
        <p className="k-note" data-tone="warning">
          مراجعة الطلبات تحتاج اتصالاً بالسيرفر. الطلب المحلي يبقى محفوظاً ضمن المزامنة.
        </p>
      )}
      {online && isLoading && <p>تحميل الطلبات…</p>}
      <FailureNote error={error} />
      {data && (
        <div className="k-panel max-h-[60vh] overflow-auto empty:hidden">
          {data.rows.map((request) => (
            <div key={request.id} className="hr-record">
              <div>
                <b>
                  {request.person_name} · <span className="k-ltr">{request.code}</span>
                </b>
                <HrStatusPill state={request.status} />
              </div>
              <p>
                الحضور المطلوب: <span className="k-ltr">{formatHrTime(request.detail.check_in)}</span> · الانصراف:{' '}
                <span className="k-ltr">{formatHrTime(request.detail.check_out) || '—'}</span>
              </p>
              <p className="whitespace-pre-line">
                <Sentence text={request.detail.reason} />
              </p>
              {request.decision && <p>قرار المراجعة: {request.decision}</p>}
              {canDecide && request.status === 'pending' && (
                <div className="mt-2 flex gap-2">
                  {(['approved', 'rejected'] as const).map((status) => (
                    <button
                      key={status}
                      type="button"
                      className="k-btn sm"
                      disabled={!online || isPlaceholderData}
                      onClick={() => onAction(decision(request, status))}
                    >
                      {status === 'approved' ? 'اعتماد' : 'رفض'}
                    </button>
                  ))}
                </div>
              )}
            </div>
          ))}
        </div>
      )}
      {online && data?.rows.length === 0 && <p className="text-ink-soft">لا توجد طلبات تصحيح</p>}
      {(data || page > 1) && (
        <PageTurner page={page} totalPages={isPlaceholderData ? undefined : data?.total_pages} onPage={setPage}>
          <bdi dir="ltr">{data ? `${page} / ${data.total_pages}` : page}</bdi>
          {data && ` · ${data.total} طلب`}
        </PageTurner>
      )}
    </FormModal>
  )
}
