import { Copy, ExternalLink } from 'lucide-react'
import { useRef } from 'react'
import { inventoryAudit } from '../../../api/kestav/inventoryAudit'
import { toast } from '../../../state/toasts'
import { failureMessage } from '../../../ui/writes/failures'
import { AuditProblem } from './AuditProblem'
import { AuditSheet } from './AuditSheet'

type SiteLinkSheetProps = {
  open: boolean
  onClose: () => void
  serverUrl: string
  sessionId: number | null
  error: string | null
  onError: (message: string) => void
}

/** How to go on counting on a phone or in a browser. */
export function SiteLinkSheet({ open, onClose, serverUrl, sessionId, error, onError }: SiteLinkSheetProps) {
  const field = useRef<HTMLInputElement>(null)
  const link = `${serverUrl.replace(/\/$/, '')}/inventory/smart-audit${sessionId === null ? '' : `?session=${sessionId}`}`

  async function copy() {
    try {
      await navigator.clipboard.writeText(link)
      toast.success('تم نسخ رابط الجرد')
    } catch {
      field.current?.focus()
      field.current?.select()
      toast.info('الرابط محدد؛ اضغط Ctrl+C لنسخه')
    }
  }

  return (
    <AuditSheet open={open} title="رابط الجرد على الموقع" onClose={onClose}>
      <AuditProblem message={error} />
      <p className="k-soft">
        افتح الرابط من الهاتف أو المتصفح وسجّل الدخول بنفس الشركة. الرابط يفتح{' '}
        {sessionId === null ? 'صفحة الجرد' : 'هذه الجلسة المحفوظة'} حسب صلاحياتك، ولا يمنح صلاحية لغيرك.
      </p>
      <input
        ref={field}
        className="k-input"
        dir="ltr"
        aria-label="رابط الجرد على الموقع"
        readOnly
        value={link}
        onFocus={(event) => event.target.select()}
      />
      <div className="flex flex-wrap gap-2">
        <button
          type="button"
          className="k-btn primary k-grow"
          onClick={() => {
            inventoryAudit.openWebsite(sessionId ?? undefined).catch((error) => onError(failureMessage(error)))
          }}
        >
          <ExternalLink className="i flip" />
          فتح على الموقع
        </button>
        <button type="button" className="k-btn k-grow" onClick={() => void copy()}>
          <Copy className="i" />
          نسخ الرابط
        </button>
      </div>
    </AuditSheet>
  )
}
