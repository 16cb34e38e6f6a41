import { formatAmount } from '../../../ui/formatMoney'
import { AmountField, ChoiceField, DayField } from './fields'
import type { FormPart } from './formPart'

export const LoanDirection = (part: FormPart) => (
  <ChoiceField
    {...part}
    name="direction"
    label="نوع العقد"
    options={[
      { value: 'borrowed', label: 'قرض مستلم للشركة' },
      { value: 'lent', label: 'قرض ممنوح للغير' },
      { value: 'employee', label: 'سلفة موظف' },
    ]}
  />
)

export function LoanFields(part: FormPart) {
  const { direction, principal, upfront_fee, interest, fees } = part.values
  return (
    <>
      <AmountField
        {...part}
        name="principal"
        label="أصل القرض / السلفة"
        help="هذا هو أصل المبلغ المسترد. أصل القرض لا يدخل في الربح."
      />
      {direction !== 'employee' && (
        <div className="grid grid-cols-2 gap-3">
          <AmountField {...part} name="interest" label="إجمالي الفوائد" />
          <AmountField {...part} name="fees" label="إجمالي رسوم الأقساط" />
        </div>
      )}
      {direction === 'borrowed' && <AmountField {...part} name="upfront_fee" label="رسوم تخصم من التمويل مقدماً" />}
      <AmountField {...part} name="instalments" label="عدد الأقساط" />
      <div className="grid grid-cols-2 gap-3">
        <DayField {...part} name="starts_on" label="تاريخ العقد" />
        <DayField {...part} name="first_due" label="أول استحقاق" />
      </div>
      <p className="k-box">
        صافي التمويل: {formatAmount(Number(principal) - Number(upfront_fee))}
        <br />
        إجمالي السداد: {formatAmount(Number(principal) + Number(interest) + Number(fees))}
      </p>
    </>
  )
}
