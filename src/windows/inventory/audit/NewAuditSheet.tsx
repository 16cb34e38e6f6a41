import { useState } from 'react'
import type { AuditMeta } from '../../../../shared/inventoryAudit'
import type { NewAudit } from '../../../api/kestav/inventoryAudit'
import { BusyButton } from '../../../ui/BusyButton'
import { CheckField } from '../../../ui/fields/CheckField'
import { LabeledField } from '../../../ui/fields/LabeledField'
import { SelectField } from '../../../ui/fields/SelectField'
import { AuditProblem } from './AuditProblem'
import { AuditSheet } from './AuditSheet'

export type AuditPlan = Omit<NewAudit, 'idempotency_key'>

type NewAuditSheetProps = {
  open: boolean
  onClose: () => void
  locations: AuditMeta['locations'] | undefined
  error: string | null
  busy: boolean
  /** The plan is on its way, or only the same one can go out again. */
  locked: boolean
  /** What the user has to know then. */
  says: string | null
  offline: boolean
  onStart: (plan: AuditPlan) => void
}

const SOURCES = [
  { value: 'branch', label: 'مخزون الفروع' },
  { value: 'warehouse', label: 'مخازن الجملة' },
] as const

/** What is typed stays from one opening to the next. */
export function NewAuditSheet({ open, onClose, error, busy, offline, ...props }: NewAuditSheetProps) {
  const [plan, setPlan] = useState<AuditPlan>({ ledger_kind: 'branch', location_keys: [], title: '' })
  const { ledger_kind, location_keys: chosen, title } = plan
  const change = (edit: Partial<AuditPlan>) => setPlan((plan) => ({ ...plan, ...edit }))
  const disabled = busy || props.locked
  const locations = props.locations?.[ledger_kind] ?? []
  const sources = SOURCES.filter(({ value }) => value === 'branch' || props.locations?.warehouse.length)
  return (
    <AuditSheet
      open={open}
      title="بدء جلسة جرد"
      onClose={() => !busy && onClose()}
      footer={
        <BusyButton
          className="k-btn form primary wide"
          busy={busy}
          disabled={chosen.length === 0 || offline}
          onClick={() => props.onStart(plan)}
        >
          بدء الجرد
        </BusyButton>
      }
    >
      <AuditProblem message={error} />
      {props.says && (
        <p className="k-note" data-tone="warning" role="status">
          {props.says}
        </p>
      )}
      <LabeledField label="عنوان اختياري">
        <input
          className="k-input"
          aria-label="عنوان جلسة الجرد"
          maxLength={150}
          autoComplete="off"
          value={title}
          disabled={disabled}
          onChange={(event) => change({ title: event.target.value })}
        />
      </LabeledField>
      <LabeledField label="مصدر المخزون">
        <SelectField
          aria-label="مصدر مخزون الجرد"
          value={ledger_kind}
          options={sources}
          disabled={disabled}
          onChange={(ledger_kind) => change({ ledger_kind, location_keys: [] })}
        />
      </LabeledField>
      <p className="k-soft">اختر موقعاً أو عدة مواقع مسموحة. كل موقع يحتفظ بأعداده؛ نطاق الجلسة لا يتغير بعد البداية.</p>
      <button
        type="button"
        className="k-btn sm self-start"
        disabled={disabled}
        onClick={() => change({ location_keys: locations.map(({ key }) => key) })}
      >
        كل المواقع المسموحة
      </button>
      {locations.map(({ key, branch_name, name }) => (
        <CheckField
          key={key}
          label={`${branch_name} · ${name}`}
          checked={chosen.includes(key)}
          disabled={disabled}
          onChange={(checked) =>
            change({ location_keys: [...chosen.filter((other) => other !== key), ...(checked ? [key] : [])] })
          }
        />
      ))}
      {props.locations && locations.length === 0 && <p className="k-faint">لا توجد مواقع متاحة لهذا المصدر.</p>}
    </AuditSheet>
  )
}
