import type { EmployeeDetails } from '../../../api/kestav/hr'
import { DetailRow } from '../../../ui/DetailRow'
import { assignInvoiceDescriptor } from '../actions/fileActions'
import type { OpenHrAction } from '../actions/hrAction'
import { CommissionTypeLabels, type HrRights } from '../hrWords'
import { FileSection } from './FileSection'

type CommissionPoliciesSectionProps = {
  details: EmployeeDetails
  may: HrRights
  onAction: OpenHrAction
  onAdd: () => void
}

export function CommissionPoliciesSection({ details, may, onAction, onAdd }: CommissionPoliciesSectionProps) {
  const { person, commission_policies: policies } = details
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
          <button type="button" className="k-btn sm" onClick={onAdd}>
            إضافة سياسة
          </button>
          <button type="button" className="k-btn sm" onClick={() => onAction(assignInvoiceDescriptor(person))}>
            ربط فاتورة بيع
          </button>
        </div>
      )}
    </FileSection>
  )
}
