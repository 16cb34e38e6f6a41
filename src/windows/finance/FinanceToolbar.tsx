import { Download, Plus } from 'lucide-react'
import type { ComponentProps } from 'react'
import type { TreasuryAccount } from '../../api/kestav/finance'
import { BusyButton } from '../../ui/BusyButton'
import { DateField } from '../../ui/DateField'
import { SearchField } from '../../ui/SearchField'
import { SelectField, type SelectOption } from '../../ui/SelectField'
import type { FinanceForm, FinanceRights, FinanceTab } from './financeRecords'
import { FinanceStatusLabels, VoucherKindLabels } from './financeWords'

const VOUCHER_STATES = ['draft', 'pending', 'posted', 'reversed', 'rejected', 'cancelled']
const KINDS = Object.entries(VoucherKindLabels).map(([value, label]) => ({ value, label }))
const STATES = VOUCHER_STATES.map((value) => ({ value, label: FinanceStatusLabels[value] ?? value }))

/** As high as the buttons beside it, and as wide as its text. */
const BAR_FIELD = 'h-9 w-auto max-w-40 flex-none max-[1240px]:max-w-28 max-[1240px]:ps-2.5'

export type ListFilters = {
  status: string
  date_from: string
  date_to: string
  treasury_account_id: string
  kind: string
}

type FinanceToolbarProps = {
  tab: FinanceTab
  searchField: Pick<ComponentProps<typeof SearchField>, 'value' | 'onChange'>
  filters: ListFilters
  onFilter: (change: Partial<ListFilters>) => void
  accounts: TreasuryAccount[]
  can: FinanceRights
  online: boolean
  exporting: boolean
  onExport: () => void
  onCreate: (form: FinanceForm) => void
}

export function FinanceToolbar({ tab, searchField, filters, onFilter, accounts, can, ...props }: FinanceToolbarProps) {
  const choice = (name: keyof ListFilters, label: string, all: string, options: SelectOption[]) => (
    <SelectField
      aria-label={label}
      className={BAR_FIELD}
      value={filters[name]}
      placeholder={all}
      options={options}
      onChange={(value) => onFilter({ [name]: value })}
    />
  )
  const date = (name: 'date_from' | 'date_to', label: string) => (
    <DateField
      aria-label={label}
      title={label}
      className="h-9 w-auto flex-none"
      value={filters[name]}
      onChange={(value) => onFilter({ [name]: value })}
    />
  )
  return (
    <div className="k-toolbar flex-wrap" data-nontransactional>
      <SearchField className="min-w-32!" {...searchField} placeholder="ابحث بالسند أو الجهة…" />
      {date('date_from', 'من تاريخ')}
      {date('date_to', 'إلى تاريخ')}
      {tab === 'vouchers' && (
        <>
          {choice('kind', 'نوع السند', 'كل الأنواع', KINDS)}
          {choice('status', 'الحالة', 'كل الحالات', STATES)}
          {choice(
            'treasury_account_id',
            'الحساب',
            'كل الحسابات',
            accounts.map(({ id, name }) => ({ value: String(id), label: name })),
          )}
          {can('print') && (
            <BusyButton
              className="k-btn"
              aria-label="تصدير السندات المطابقة للفلاتر"
              title="تصدير السندات المطابقة للفلاتر"
              busy={props.exporting}
              busyLabel=""
              disabled={!props.online}
              onClick={props.onExport}
            >
              <Download className="i" />
            </BusyButton>
          )}
          {can('create') && <Create label="سند جديد" onClick={() => props.onCreate({ mode: 'voucher' })} />}
        </>
      )}
      {tab === 'loans' && can('create') && can('loans') && (
        <Create label="عقد جديد" onClick={() => props.onCreate({ mode: 'loan' })} />
      )}
      {tab === 'accounts' && can('reconcile') && (
        <Create label="مطابقة كشف مصرفي" onClick={() => props.onCreate({ mode: 'reconciliation' })} />
      )}
    </div>
  )
}

const Create = ({ label, onClick }: { label: string; onClick: () => void }) => (
  <button type="button" className="k-btn primary" onClick={onClick}>
    <Plus className="i" />
    {label}
  </button>
)
