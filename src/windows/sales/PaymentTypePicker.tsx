import { Landmark } from 'lucide-react'
import type { SaleType } from '../../state/cart'
import { joinClasses } from '../../ui/classes'
import { RadioGroup } from '../../ui/fields/RadioGroup'
import { SearchSelect } from '../../ui/fields/SearchSelect'
import type { ListedBankAccount } from './bankAccounts'
import { SALE_TYPES } from './saleTypes'

type PaymentTypePickerProps = {
  value: SaleType
  onChange: (type: SaleType) => void
  /** Without the right to record payments only credit can be chosen. */
  canPay: boolean
  accounts: readonly ListedBankAccount[]
  accountId: number | null
  onAccount: (id: number) => void
  accountsLoading: boolean
  /** Why nobody knows which accounts there are. */
  accountsFailure: string | null
  label?: string
  /** In place of the usual ones. */
  hints?: Partial<Record<SaleType, string>>
}

/** How an invoice is settled, and by which account when that is a bank. */
export function PaymentTypePicker({
  value,
  onChange,
  canPay,
  label = 'نوع البيع',
  hints,
  accounts,
  accountId,
  onAccount,
  accountsLoading,
  accountsFailure,
}: PaymentTypePickerProps) {
  const options = SALE_TYPES.map(({ id, label, hint, tone }) => {
    const disabled = id !== 'credit' && !canPay
    return { value: id, label, tone, disabled, title: disabled ? 'لا تملك صلاحية تسجيل الدفع' : (hints?.[id] ?? hint) }
  })
  const isChosen = accounts.some(({ id }) => id === accountId)
  return (
    <>
      <span className="k-soft k-hide-narrow" aria-hidden="true">
        {label}
      </span>
      <RadioGroup className="k-seg" label={label} value={value} options={options} onChange={onChange} />
      {value === 'bank' && (
        <SearchSelect
          label="الحساب البنكي"
          listLabel="الحسابات البنكية"
          placeholder={accountsFailure ? 'تعذّر التحميل' : accountsLoading ? 'جارٍ التحميل…' : 'اختر الحساب'}
          emptyText={
            accountsFailure ?? (accountsLoading ? 'جارٍ التحميل…' : 'لا يوجد حساب بنكي مفعّل لهذا الفرع في KESTAV')
          }
          icon={Landmark}
          className={joinClasses('max-w-[180px]', !isChosen && 'text-warning-strong')}
          value={accountId}
          options={accounts.map(({ id, name, branch }) => ({
            value: id,
            label: name,
            hint: branch ?? undefined,
          }))}
          onChange={onAccount}
        />
      )}
    </>
  )
}
