import { useState } from 'react'
import { BusyButton } from '../../../ui/BusyButton'
import { SelectField } from '../../../ui/fields/SelectField'
import { DrawerSection } from '../DrawerRead'
import type { SettingsPart } from './settingsCommand'

const TYPES = [
  { value: 'bank', label: 'مصرف' },
  { value: 'cash', label: 'صندوق' },
  { value: 'wallet', label: 'محفظة' },
]

type NewAccountFieldsProps = SettingsPart & {
  name: string
  onName: (name: string) => void
  branchId: number | undefined
}

export function NewAccountFields({ name, onName, branchId, disabled, onCommand }: NewAccountFieldsProps) {
  const [type, setType] = useState('bank')
  return (
    <DrawerSection title="إضافة حساب نقدي">
      <div className="flex gap-2 pt-2">
        <input
          className="k-input"
          aria-label="اسم الحساب الجديد"
          placeholder="اسم المصرف أو الصندوق"
          value={name}
          onChange={(event) => onName(event.target.value)}
        />
        <SelectField
          className="w-28 flex-none"
          aria-label="نوع الحساب الجديد"
          value={type}
          options={TYPES}
          onChange={setType}
        />
      </div>
      <BusyButton
        className="k-btn mt-2"
        busy={false}
        disabled={disabled || !name.trim()}
        onClick={() =>
          onCommand({
            operation: 'account.create',
            fields: { name, account_type: type, ...(branchId !== undefined && { branch_id: branchId }) },
          })
        }
      >
        إضافة الحساب
      </BusyButton>
    </DrawerSection>
  )
}
