import { FigureInput } from '../../../ui/fields/FigureInput'
import { FinanceField } from '../FinanceField'
import { DayField } from './fields'
import type { FormPart } from './formPart'

/** A bank statement as the bank printed it. */
export function ReconciliationFields(part: FormPart) {
  const { values, onEdit } = part
  const balance = (name: string, label: string) => (
    <FinanceField label={label}>
      <FigureInput
        kind="exact"
        maxLength={20}
        value={values[name] ?? ''}
        onChange={(value) => onEdit({ [name]: value })}
      />
    </FinanceField>
  )
  return (
    <>
      <div className="grid grid-cols-2 gap-3">
        <DayField {...part} name="starts_on" label="بداية الكشف" />
        <DayField {...part} name="ends_on" label="نهاية الكشف" />
        {balance('opening_balance', 'الرصيد الافتتاحي')}
        {balance('closing_balance', 'رصيد الإقفال')}
      </div>
      <FinanceField
        label="حركات الكشف"
        help="كل سطر: التاريخ، المبلغ، المرجع. الإيداع موجب والسحب سالب؛ مثال 2026-10-10,-50000,حوالة"
      >
        <textarea
          className="k-input"
          rows={5}
          value={values.statement ?? ''}
          onChange={(event) => onEdit({ statement: event.target.value })}
        />
      </FinanceField>
    </>
  )
}
