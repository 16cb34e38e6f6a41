import { Warehouse } from 'lucide-react'
import { useState } from 'react'
import { stockOperations, type WarehouseRequest } from '../../../api/kestav/stockOperations'
import { LabeledField } from '../../../ui/fields/LabeledField'
import { SelectField } from '../../../ui/fields/SelectField'
import { TextField } from '../../../ui/fields/TextField'
import { Refusal } from '../../../ui/writes/failures'
import { StockOperationDialog } from './StockOperationDialog'
import type { StockFormProps } from './stockFormProps'
import { useStockOperation } from './useStockOperation'

const KINDS: { value: WarehouseRequest['warehouse_kind']; label: string }[] = [
  { value: 'main', label: 'مخزن رئيسي' },
  { value: 'damaged', label: 'مخزن تالف' },
  { value: 'returns', label: 'مخزن مرتجعات' },
]

export function WarehouseForm({ meta, onClose, ...form }: StockFormProps) {
  const operation = useStockOperation(form)
  const [name, setName] = useState('')
  const [code, setCode] = useState('')
  const [kind, setKind] = useState<WarehouseRequest['warehouse_kind']>('main')
  const [branch, setBranch] = useState(meta.branches[0]?.branch_id)
  const problem = !name.trim() ? 'اكتب اسم المخزن.' : !code.trim() ? 'اكتب رمز المخزن.' : !branch ? 'اختر الفرع.' : null
  return (
    <StockOperationDialog
      operation={operation}
      title="إضافة مخزن"
      line="مخزن جديد برصيد فارغ، مرتبط بفرعه."
      icon={Warehouse}
      problem={problem}
      touched={name !== '' || code !== ''}
      build={(reason) => {
        if (!branch) throw new Refusal('اختر الفرع.')
        const warehouse = { reason, name, code, branch_id: branch, warehouse_kind: kind }
        return (operation_id) => stockOperations.createWarehouse({ operation_id, ...warehouse })
      }}
      onClose={onClose}
    >
      <TextField label="اسم المخزن" required maxLength={150} value={name} onChange={setName} />
      <TextField label="رمز المخزن" required maxLength={60} className="num" value={code} onChange={setCode} />
      <LabeledField label="الفرع">
        <SelectField
          value={branch}
          onChange={setBranch}
          options={meta.branches.map(({ branch_id, name }) => ({ value: branch_id, label: name }))}
        />
      </LabeledField>
      <LabeledField label="نوع المخزن">
        <SelectField value={kind} onChange={setKind} options={KINDS} />
      </LabeledField>
    </StockOperationDialog>
  )
}
