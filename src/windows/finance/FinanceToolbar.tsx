import { Download, Plus } from 'lucide-react'
import type { ComponentProps } from 'react'
import type { TreasuryAccount } from '../../api/kestav/finance'
import { BusyButton } from '../../ui/BusyButton'
import { DateField } from '../../ui/DateField'
import { FilterPopover } from '../../ui/FilterPopover'
import { SearchField } from '../../ui/SearchField'
import { SelectField } from '../../ui/SelectField'
import type { FinanceForm, FinanceRights, FinanceTab } from './financeRecords'
import { FinanceStatusLabels, VoucherKindLabels } from './financeWords'

const VOUCHER_STATES = ['draft', 'pending', 'posted', 'reversed', 'rejected', 'cancelled']
const KINDS = Object.entries(VoucherKindLabels).map(([value, label]) => ({ value, label }))
const STATES = VOUCHER_STATES.map((value) => ({ value, label: FinanceStatusLabels[value] ?? value }))

/** As high as the buttons beside it, and as wide as its text. */
const BAR_FIELD = 'h-9 w-auto max-w-40 flex-none max-[1240px]:max-w-28 max-[1240px]:ps-2.5'

const DATES = { date_from: 'من تاريخ', date_to: 'إلى تاريخ' }
const choices = (accounts: TreasuryAccount[]) =>
  [
    { name: 'kind', label: 'نوع السند', all: 'كل الأنواع', options: KINDS },
    { name: 'status', label: 'الحالة', all: 'كل الحالات', options: STATES },
    {
      name: 'treasury_account_id',
      label: 'الحساب',
      all: 'كل الحسابات',
      options: accounts.map(({ id, name }) => ({ value: String(id), label: name })),
    },
  ] as const

export type ListFilters = {
  status: string
  date_from: string
  date_to: string
  treasury_account_id: string
  kind: string
}

export const NO_FILTERS: ListFilters = { status: '', date_from: '', date_to: '', treasury_account_id: '', kind: '' }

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
  const filterFields = (
    <>
      {(['date_from', 'date_to'] as const).map((name) => (
        <DateField
          key={name}
          aria-label={DATES[name]}
          title={DATES[name]}
          className="h-9 w-auto flex-none"
          value={filters[name]}
          onChange={(value) => onFilter({ [name]: value })}
        />
      ))}
      {tab === 'vouchers' &&
        choices(accounts).map(({ name, label, all, options }) => (
          <SelectField
            key={name}
            aria-label={label}
            className={BAR_FIELD}
            value={filters[name]}
            placeholder={all}
            options={options}
            onChange={(value) => onFilter({ [name]: value })}
          />
        ))}
    </>
  )
  const shown = tab === 'vouchers' ? filters : { from: filters.date_from, to: filters.date_to }
  return (
    <div className="k-toolbar flex-nowrap!" data-nontransactional>
      <SearchField className="min-w-32! basis-0!" {...searchField} placeholder="ابحث بالسند أو الجهة…" />
      <span className="contents max-[1000px]:hidden">{filterFields}</span>
      {/* A narrow window has no room for them beside the search. */}
      <span className="hidden max-[1000px]:contents">
        <FilterPopover
          activeCount={Object.values(shown).filter(Boolean).length}
          onApply={() => {}}
          onClear={() => onFilter(NO_FILTERS)}
        >
          {filterFields}
        </FilterPopover>
      </span>
      {tab === 'vouchers' && (
        <>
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
