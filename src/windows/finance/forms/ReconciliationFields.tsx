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
        // The marks keep the example in its order, and its date on one line.
        help={
          'كل سطر: التاريخ، المبلغ، المرجع. الإيداع موجب والسحب سالب؛ مثال \u20662026-\u206010-\u206010,-50000,حوالة\u2069'
        }
      >
        <textarea
          className="k-input"
          dir="ltr"
          rows={5}
          value={values.statement ?? ''}
          onChange={(event) => onEdit({ statement: event.target.value })}
        />
      </FinanceField>
    </>
  )
}
