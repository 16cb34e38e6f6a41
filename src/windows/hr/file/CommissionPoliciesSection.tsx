import { useState } from 'react'
import type { EmployeeDetails } from '../../../api/kestav/hr'
import { DetailRow } from '../../../ui/DetailRow'
import { assignInvoiceDescriptor } from '../actions/fileActions'
import type { OpenHrAction } from '../actions/hrAction'
import { CommissionTypeLabels, type HrRights } from '../hrWords'
import { CommissionPolicyDialog } from './CommissionPolicyDialog'
import { FileSection } from './FileSection'

type CommissionPoliciesSectionProps = { details: EmployeeDetails; may: HrRights; onAction: OpenHrAction }

export function CommissionPoliciesSection({ details, may, onAction }: CommissionPoliciesSectionProps) {
  const { person, commission_policies: policies } = details
  /** Whose policy is being added: another file may show before the dialog closes. */
  const [adding, setAdding] = useState<{ id: number; name: string } | null>(null)
  return (
    <FileSection title="سياسات العمولات">
      {policies.map(({ id, kind, effective_from }) => (
        <DetailRow
          key={id}
          label={
            Object.hasOwn(CommissionTypeLabels, kind)
              ? CommissionTypeLabels[kind as keyof typeof CommissionTypeLabels]
              : 'سياسة سابقة'
          }
          value={<span className="k-ltr">{effective_from}</span>}
        />
      ))}
      {policies.length === 0 && <p className="text-ink-faint">لا توجد سياسة عمولة مسجلة</p>}
      {may('hr.commission.manage') && (
        <div className="mt-2 flex flex-wrap gap-2">
          <button type="button" className="k-btn sm" onClick={() => setAdding(person)}>
            إضافة سياسة
          </button>
          <button type="button" className="k-btn sm" onClick={() => onAction(assignInvoiceDescriptor(person))}>
            ربط فاتورة بيع
          </button>
        </div>
      )}
      {adding && <CommissionPolicyDialog key={adding.id} person={adding} onClose={() => setAdding(null)} />}
    </FileSection>
  )
}
