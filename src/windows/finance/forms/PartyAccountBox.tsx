import type { UseQueryResult } from '@tanstack/react-query'
import { type FinanceParty, finance } from '../../../api/kestav/finance'
import { formatAmount } from '../../../ui/formatMoney'
import { useRead } from '../../../ui/lists/useRead'
import { PartLoading } from '../DrawerRead'
import { ChoiceField } from './fields'
import type { FinanceWriting } from './financeForm'
import type { FormPart } from './formPart'

/** What the chosen customer or supplier owes and has paid in advance. */
export const usePartyAccount = (form: FinanceWriting, partyType: string, partyId = '') =>
  useRead({
    queryKey: ['finance', 'party', partyType, partyId],
    queryFn: () => finance.party(partyType, Number(partyId)),
    enabled: form.mode === 'voucher' && ['customer', 'supplier'].includes(partyType) && partyId !== '',
    placeholderData: undefined,
  })

/** The document that the amount is for, and the way to settle it with money that was paid in advance. */
export function PartyAccountBox({ account, ...part }: FormPart & { account: UseQueryResult<FinanceParty> }) {
  const { form, values, onEdit } = part
  const { collection, voucher } = form.mode === 'voucher' ? form : {}
  if (account.error && !account.data) {
    return (
      <p className="k-note items-center" data-tone="danger" role="alert">
        {collection ? 'تعذر التحقق من ملف العميل.' : 'تعذّر تحميل مستحقات الجهة ومستنداتها.'}
        <button type="button" className="k-btn sm" onClick={() => void account.refetch()}>
          إعادة المحاولة
        </button>
      </p>
    )
  }
  if (!account.data) return <PartLoading read={account}>جارٍ تحميل مستحقات الجهة…</PartLoading>
  const { debt, credit, invoices } = account.data
  const applies = values.apply_credit === '1'
  return (
    <div className="k-box grid gap-3">
      <p>
        المستحق: {formatAmount(debt)} · الرصيد المقدم: {formatAmount(credit)}
      </p>
      {/* A draft would stay behind, and could be collected once more. */}
      {!voucher && (credit > 0 || applies) && (
        <button
          type="button"
          className="k-btn"
          aria-pressed={applies}
          onClick={() => onEdit({ apply_credit: applies ? '0' : '1' })}
        >
          {applies ? '✓ تسوية الرصيد بدون نقد' : 'تطبيق رصيد مقدم بدون نقد'}
        </button>
      )}
      {!collection && (
        <>
          <ChoiceField
            {...part}
            name="allocation_id"
            label="تخصيص كامل المبلغ لمستند (اختياري)"
            heldLabel={`#${values.allocation_id?.replace('debt:', '')}`}
            options={invoices.map(({ id, number, remaining, type }) => ({
              value: type === 'customer_debt' ? `debt:${id}` : String(id),
              label: `${number} · متبقٍ ${formatAmount(remaining)}`,
            }))}
          />
          <p className="k-faint text-xs">
            بدون اختيار يوزع على أقدم المستندات. المبلغ الزائد يسجل بسند دفعة مقدمة منفصل.
          </p>
        </>
      )}
    </div>
  )
}
