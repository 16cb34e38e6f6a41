import { ExternalLink } from 'lucide-react'
import { type AuditSourceKind, inventoryAudit } from '../../../api/kestav/inventoryAudit'
import { toast } from '../../../state/toasts'
import { Sentence } from '../../../ui/Sentence'
import { failureMessage } from '../../../ui/writes/failures'

/** Leads to a document in the company's web application. */
export const SourceLink = ({ kind, id, children }: { kind: AuditSourceKind; id: number; children: string }) => (
  <button
    type="button"
    className="k-link"
    onClick={() => {
      inventoryAudit.openSource(kind, id).catch((error) => toast.error(failureMessage(error)))
    }}
  >
    <Sentence text={children} />
    <ExternalLink className="i s flip" />
  </button>
)
