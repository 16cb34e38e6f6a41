import { CircleAlert } from 'lucide-react'

type AuditProblemProps = {
  message: string | null
  /** Given while nobody knows how the last command ended: sends the same one again. */
  onRepeat?: () => void
  busy?: boolean
}

/** Why the last step did not succeed, and the way on. */
export const AuditProblem = ({ message, onRepeat, busy }: AuditProblemProps) =>
  message && (
    <div className="k-note flex-none flex-wrap" data-tone="danger" role="alert">
      <CircleAlert className="i" />
      <span className="k-grow">
        {message}
        {onRepeat && <b className="block font-medium">النتيجة غير مؤكدة؛ أعد نفس الطلب قبل إنشاء طلب بديل.</b>}
      </span>
      {onRepeat && (
        <button type="button" className="k-btn sm" disabled={busy} onClick={onRepeat}>
          تأكيد نفس الطلب
        </button>
      )}
    </div>
  )
