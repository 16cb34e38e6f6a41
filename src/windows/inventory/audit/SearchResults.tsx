import type { AuditLine } from '../../../../shared/inventoryAudit'
import { joinClasses } from '../../../ui/classes'
import { StatusPill } from '../../../ui/StatusPill'
import { FailureNote } from '../../../ui/writes/FailureNote'
import { AUDIT_STATUS_LABELS, auditStatusTone } from './auditWords'
import { LineProduct } from './LineProduct'
import { useAuditSearch } from './queries'

type SearchResultsProps = {
  scope: string
  sessionId: number
  location: string
  text: string
  /** The text once the user has paused: what is asked for. */
  settled: string
  active: boolean
  serverUrl: string | null
  placeOf: (line: AuditLine) => string | undefined
  disabled: boolean
  onChoose: (line: AuditLine) => void
}

/** The lines that match what stands in the search field. */
export function SearchResults(props: SearchResultsProps) {
  const { scope, sessionId, location, text, settled, active, serverUrl, placeOf, disabled, onChoose } = props
  const { data, error, isFetching, isPlaceholderData } = useAuditSearch(scope, sessionId, location, settled, active)
  const isReady = text === settled && !isFetching && !isPlaceholderData
  return (
    <section className="k-panel overflow-hidden" aria-label="نتائج بحث الجرد">
      {error && text === settled ? (
        <FailureNote error={error} className="mx-4 my-3" />
      ) : !isReady ? (
        <p className="k-soft px-4 py-3" role="status">
          جارٍ البحث…
        </p>
      ) : data?.items.length ? (
        data.items.map((line) => (
          <button
            key={line.id}
            type="button"
            // Why an excluded one can't be chosen has to stay readable.
            className={joinClasses('k-item', !line.excluded && 'disabled:opacity-45')}
            disabled={disabled || line.excluded}
            onClick={() => onChoose(line)}
          >
            <span className="k-grow">
              <LineProduct line={line} serverUrl={serverUrl} size={40} place={placeOf(line)}>
                {line.excluded ? (
                  <StatusPill label={AUDIT_STATUS_LABELS.excluded} tone={auditStatusTone('excluded')} />
                ) : (
                  line.counted_quantity !== null && <span className="k-link text-xs">موجود بالجرد؛ تعديل</span>
                )}
              </LineProduct>
            </span>
          </button>
        ))
      ) : (
        <p className="k-soft px-4 py-3">الباركود أو الصنف غير موجود ضمن نطاق هذه الجلسة.</p>
      )}
    </section>
  )
}
