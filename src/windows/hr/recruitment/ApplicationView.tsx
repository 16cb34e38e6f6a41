import { useMutation } from '@tanstack/react-query'
import { Download, UserRoundSearch } from 'lucide-react'
import { type HrLookups, hr, type RecruitmentApplication, type RecruitmentPage } from '../../../api/kestav/hr'
import { ConnectionStore } from '../../../state/connection'
import { FormModal } from '../../../ui/dialogs/FormModal'
import { bytesOfBase64, downloadFile } from '../../../ui/downloadFile'
import { Sentence } from '../../../ui/Sentence'
import { FailureNote } from '../../../ui/writes/FailureNote'
import type { OpenHrAction } from '../actions/hrAction'
import { convertApplicantDescriptor, decideApplicationDescriptor } from '../actions/recruitmentActions'
import { answerText } from './recruitmentForm'

type ApplicationViewProps = {
  application: RecruitmentApplication
  page: RecruitmentPage
  lookups: HrLookups
  onAction: OpenHrAction
  onPerson: (personId: number) => void
  onClose: () => void
}

/** What an applicant has answered, and what becomes of him. */
export function ApplicationView({ application, page, lookups, onAction, onPerson, onClose }: ApplicationViewProps) {
  const { id, answers, fields, files, note, person_id } = application
  const online = ConnectionStore((s) => s.status === 'online')
  const download = useMutation({
    mutationFn: hr.applicantFile,
    onSuccess: ({ filename, mime, content }) => downloadFile(filename, mime, bytesOfBase64(content)),
  })
  const mayHire = application.status === 'accepted' && lookups.permissions.includes('hr.employees.create')
  return (
    <FormModal title={`طلب التوظيف #${id}`} icon={UserRoundSearch} busy={false} firstFocus="close" onClose={onClose}>
      <dl className="k-box flex flex-col gap-3">
        {Object.entries(answers).map(([key, answer]) => (
          <div key={key}>
            <dt className="text-xs text-ink-faint">{fields.find((field) => field.key === key)?.label ?? key}</dt>
            <dd className="whitespace-pre-line wrap-anywhere select-text">{answerText(answer)}</dd>
          </div>
        ))}
      </dl>
      {files.map((file) => (
        <button
          key={file.id}
          type="button"
          className="k-btn"
          disabled={download.isPending}
          onClick={() => download.mutate(file.id)}
        >
          <Download className="i" />
          تنزيل {file.filename}
        </button>
      ))}
      <FailureNote error={download.error} />
      <p className="text-ink-soft">
        <Sentence text={note || 'بدون ملاحظات مراجعة'} />
      </p>
      <div className="flex flex-wrap gap-2">
        {person_id !== null ? (
          <button type="button" className="k-btn primary" onClick={() => onPerson(person_id)}>
            فتح ملف الموظف
          </button>
        ) : (
          <>
            <button
              type="button"
              className="k-btn"
              disabled={!online}
              onClick={() => onAction(decideApplicationDescriptor(application))}
            >
              تحديث حالة الطلب
            </button>
            {mayHire && (
              <button
                type="button"
                className="k-btn primary"
                disabled={!online}
                onClick={() => onAction(convertApplicantDescriptor(application, page, lookups))}
              >
                تحويل إلى موظف
              </button>
            )}
          </>
        )}
      </div>
    </FormModal>
  )
}
