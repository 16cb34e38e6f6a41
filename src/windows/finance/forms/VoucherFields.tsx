import { AmountField, ChoiceField, DayField, named, WordField } from './fields'
import { offeredCategories } from './financeForm'
import type { FormPart } from './formPart'

export const CategoryField = (part: FormPart) => (
  <ChoiceField
    {...part}
    name="category"
    label="سبب العملية"
    heldLabel={part.form.mode === 'voucher' ? part.form.voucher?.category_label : undefined}
    options={offeredCategories(part.meta).map(({ id, label }) => ({ value: id, label }))}
  />
)

const POST = 'اعتماد وترحيل الآن'

/** What the voucher says besides its party and account. */
export function VoucherFields(part: FormPart) {
  const { form, values, meta } = part
  const { collection, voucher } = form.mode === 'voucher' ? form : {}
  const isTransfer = meta.categories.find(({ id }) => id === values.category)?.kind === 'transfer'
  const targets = meta.accounts.filter(({ id }) => String(id) !== values.treasury_account_id)
  return (
    <>
      {isTransfer && (
        <ChoiceField {...part} name="target_account_id" label="الحساب المستلم" options={targets.map(named)} />
      )}
      {!collection && <AmountField {...part} name="amount" label="المبلغ بالدينار" />}
      <DayField {...part} name="transaction_date" label="تاريخ الحركة" />
      {['expense_refund', 'accrued_expense'].includes(values.category ?? '') && (
        <AmountField {...part} name="expense_id" label="رقم المصروف الأصلي" />
      )}
      {values.category === 'fixed_asset' && (
        <>
          <ChoiceField
            {...part}
            name="asset_category_id"
            label="فئة الأصل"
            options={meta.asset_categories.map(named)}
          />
          <WordField {...part} name="asset_name" label="اسم الأصل" />
          <AmountField {...part} name="asset_months" label="عمر الأصل بالأشهر" />
        </>
      )}
      {/* Credit is applied at once. */}
      {values.apply_credit !== '1' && (
        <ChoiceField
          {...part}
          name="intent"
          label="طريقة الحفظ"
          // The right may have gone since it was sent.
          heldLabel={POST}
          options={[
            { value: 'draft', label: 'مسودة — بدون أثر مالي' },
            ...(voucher ? [] : [{ value: 'pending', label: 'طلب الاعتماد' }]),
            ...(voucher || !meta.capabilities['finance.approve'] ? [] : [{ value: 'post', label: POST }]),
          ]}
        />
      )}
    </>
  )
}
