import type { ReactNode } from 'react'
import type { AuditLine } from '../../../../shared/inventoryAudit'
import { StatusPill } from '../../../ui/StatusPill'
import { AUDIT_STATUS_LABELS, auditStatusTone } from './auditWords'
import { Figures } from './Figures'
import { LineProduct } from './LineProduct'

type LineTileProps = {
  line: AuditLine
  serverUrl: string | null
  place?: string
  canCount: boolean
  onCount: () => void
  onDetails: () => void
  /** The list has gone on without it: what is known of its state is old. */
  isLeft?: boolean
  /** The count card, in place of the buttons. */
  children?: ReactNode
}

/** One line of the session in the list. */
export const LineTile = ({ line, serverUrl, place, canCount, onCount, onDetails, isLeft, children }: LineTileProps) => (
  <li className="k-panel audit-tile">
    <LineProduct line={line} serverUrl={serverUrl} size={46} place={place}>
      {!isLeft && <StatusPill label={AUDIT_STATUS_LABELS[line.status]} tone={auditStatusTone(line.status)} />}
    </LineProduct>
    {!isLeft && (
      <Figures
        figures={[
          { label: 'النظام', value: line.expected_quantity },
          { label: 'الفعلي', value: line.counted_quantity },
          { label: 'الفرق', value: line.difference, tone: line.difference ? auditStatusTone(line.status) : undefined },
        ]}
      />
    )}
    {children || (
      <div className="flex gap-2">
        <button type="button" className="k-btn sm k-grow" disabled={!canCount || line.excluded} onClick={onCount}>
          {line.counted_quantity === null ? 'بدء العد' : 'تعديل العدد / إعادة العد'}
        </button>
        <button type="button" className="k-btn sm quiet" onClick={onDetails}>
          التفاصيل
        </button>
      </div>
    )}
  </li>
)
