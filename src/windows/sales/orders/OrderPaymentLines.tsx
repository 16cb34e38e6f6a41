import { Banknote, Landmark, Plus, Trash2, TriangleAlert } from 'lucide-react'
import type { PaymentAccount } from '../../../api/kestav/pos'
import { NumberInput } from '../../../ui/fields/NumberInput'
import { SelectField } from '../../../ui/fields/SelectField'
import { formatMoney } from '../../../ui/formatMoney'
import { IconButton } from '../../../ui/IconButton'
import { StatusPill } from '../../../ui/StatusPill'
import { type AllocationLine, isBankAccount, MAX_PAYMENT_SPLITS, splitLine, sumAllocations } from './orderPayment'

type OrderPaymentLinesProps = {
  lines: readonly AllocationLine[]
  onChange: (lines: readonly AllocationLine[]) => void
  /** Those of the branch. */
  accounts: readonly PaymentAccount[]
  /** What the lines must add up to. */
  required: number
}

/** Which accounts receive the payment, and how much each. */
export function OrderPaymentLines({ lines, onChange, accounts, required }: OrderPaymentLinesProps) {
  const remainder = required - sumAllocations(lines)
  const replace = (changed: AllocationLine) =>
    onChange(lines.map((line) => (line.key === changed.key ? changed : line)))
  const options = accounts.map((account) => ({
    value: account.id,
    label: `${isBankAccount(account) ? 'تحويل بنكي' : 'نقدي'} — ${account.name}`,
  }))

  if (accounts.length === 0) {
    return (
      <p className="k-note" data-tone="warning">
        <TriangleAlert className="i" />
        لا يوجد صندوق أو حساب بنكي مفعّل لهذا الفرع في KESTAV.
      </p>
    )
  }
  return (
    <>
      <ul className="flex flex-col gap-2" aria-label="الدفعات">
        {lines.map((line, index) => {
          const account = accounts.find(({ id }) => id === line.accountId)
          const AccountIcon = isBankAccount(account) ? Landmark : Banknote
          return (
            <li key={line.key} className="flex items-center gap-2">
              <AccountIcon className="i k-soft" />
              <SelectField
                className="min-w-0 flex-1"
                aria-label={`حساب الدفعة ${index + 1}`}
                placeholder="اختر الحساب…"
                value={line.accountId}
                onChange={(accountId) => replace({ ...line, accountId })}
                options={options}
              />
              <NumberInput
                className="w-40"
                label={`مبلغ الدفعة ${index + 1}`}
                value={line.amount}
                onChange={(amount) => replace({ ...line, amount })}
              />
              {lines.length > 1 && (
                <>
                  {remainder !== 0 && (
                    <button
                      type="button"
                      className="k-btn sm"
                      onClick={() => replace({ ...line, amount: Math.max(0, line.amount + remainder) })}
                    >
                      الباقي
                    </button>
                  )}
                  <IconButton
                    label={`حذف الدفعة ${index + 1}`}
                    tone="danger"
                    size="small"
                    onClick={() => onChange(lines.filter(({ key }) => key !== line.key))}
                  >
                    <Trash2 className="i s" />
                  </IconButton>
                </>
              )}
            </li>
          )
        })}
      </ul>
      {lines.length < MAX_PAYMENT_SPLITS && (
        <button
          type="button"
          className="k-link self-start"
          onClick={() => onChange([...lines, splitLine(lines, accounts, required)])}
        >
          <Plus className="i s" />
          {lines.length === 1 ? 'تقسيم الدفعة على أكثر من حساب' : 'إضافة دفعة'}
        </button>
      )}
    </>
  )
}

/** Whether the lines add up. */
export function RemainderPill({ remainder }: { remainder: number }) {
  if (remainder === 0) return <StatusPill tone="success" label="مطابق ✓" />
  if (remainder > 0) return <StatusPill tone="warning" label={`متبقٍ ${formatMoney(remainder)}`} />
  return <StatusPill tone="danger" label={`زيادة ${formatMoney(-remainder)}`} />
}
