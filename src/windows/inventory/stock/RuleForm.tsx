import { BellRing } from 'lucide-react'
import { useState } from 'react'
import { type StockRow, stockOperations } from '../../../api/kestav/stockOperations'
import { formatNumber } from '../../../format'
import { FeatureExplainer } from '../../../ui/FeatureExplainer'
import { LabeledField } from '../../../ui/fields/LabeledField'
import { NumberInput } from '../../../ui/fields/NumberInput'
import { StockItemCard } from './StockItemCard'
import { StockOperationDialog } from './StockOperationDialog'
import type { StockFormProps } from './stockFormProps'
import { useStockOperation } from './useStockOperation'

/** When an option has to be ordered for one place, and up to how many. */
export function RuleForm({ meta, row, onClose, ...form }: StockFormProps & { row: StockRow }) {
  const [item, setItem] = useState(row)
  const { location_key, product_id, variant_name, rule_version } = item
  const operation = useStockOperation({
    ...form,
    reread: async () => setItem(await stockOperations.item(meta.kind, location_key, product_id, variant_name)),
  })
  /** Null: as the rule has it. */
  const [typedMinimum, setMinimum] = useState<number | null>(null)
  const [typedTarget, setTarget] = useState<number | null>(null)
  const minimum = typedMinimum ?? item.minimum
  const target = typedTarget ?? item.target
  const savedNow = (pieces: number) =>
    rule_version === row.rule_version ? undefined : `المحفوظ الآن ${formatNumber(pieces)}`
  return (
    <StockOperationDialog
      operation={operation}
      title="حد إعادة الطلب"
      line="حد خاص بهذا الموقع وخيار الصنف؛ ما يغيّر الكمية."
      icon={BellRing}
      problem={target < minimum ? 'الرصيد المستهدف لا يقل عن حد إعادة الطلب.' : null}
      touched={minimum !== item.minimum || target !== item.target}
      build={(reason) => {
        const rule = { reason, location_key, product_id, variant_name, minimum, target, rule_version }
        return (operation_id) => stockOperations.rule(meta.kind, { operation_id, ...rule })
      }}
      onClose={onClose}
    >
      <StockItemCard item={item} />
      <div className="grid grid-cols-2 gap-4">
        <LabeledField label="حد إعادة الطلب" required hint={savedNow(item.minimum)}>
          <NumberInput label="حد إعادة الطلب" value={minimum} onChange={setMinimum} />
        </LabeledField>
        <LabeledField label="الرصيد المستهدف" required hint={savedNow(item.target)}>
          <NumberInput label="الرصيد المستهدف" value={target} onChange={setTarget} />
        </LabeledField>
      </div>
      <p className="k-soft flex items-center gap-2">
        كيف يُحتسب الحد؟
        <FeatureExplainer
          label="شرح حد الطلب"
          text="يظهر الصنف عند وصول المتاح إلى الحد أو أقل. المقترح يكمل الرصيد المستهدف بعد طرح القطع قيد النقل. الصفر في الحد يعني التنبيه عند نفاد المتاح. الحد يخص هذا الموقع والخيار؛ بقية المواقع تستخدم حد المنتج الافتراضي حتى تعدله هنا."
        />
      </p>
    </StockOperationDialog>
  )
}
