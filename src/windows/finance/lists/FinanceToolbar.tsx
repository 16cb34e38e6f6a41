import { Plus } from 'lucide-react'
import type { ReactNode } from 'react'
import type { TreasuryAccount } from '../../../api/kestav/finance'
import { NO_DRAFT } from '../../../marks'
import { FilterPopover } from '../../../ui/dialogs/FilterPopover'
import { FilterDay } from '../../../ui/fields/FilterDate'
import { LabeledField } from '../../../ui/fields/LabeledField'
import { SearchField } from '../../../ui/fields/SearchField'
import { SelectField } from '../../../ui/fields/SelectField'
import { FinanceStatusLabels, VoucherKindLabels } from '../financeWords'
import { type FinanceListProps, type ListFilters, NO_FILTERS } from './financeView'

const VOUCHER_STATES = ['draft', 'pending', 'posted', 'reversed', 'rejected', 'cancelled']
const KINDS = Object.entries(VoucherKindLabels).map(([value, label]) => ({ value, label }))
const STATES = VOUCHER_STATES.map((value) => ({ value, label: FinanceStatusLabels[value] ?? value }))

/** As high as the buttons beside it, and as wide as its text. */
const BAR_FIELD = 'h-9 w-auto max-w-40 flex-none max-[1240px]:max-w-28 max-[1240px]:ps-2.5'

const DATES = [
  { name: 'date_from', label: 'من تاريخ' },
  { name: 'date_to', label: 'إلى تاريخ' },
] as const
const choicesOf = (accounts: TreasuryAccount[]) =>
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

type FinanceToolbarProps = {
  view: FinanceListProps['view']
  /** Those by which vouchers can be chosen; other lists have no such choices. */
  accounts?: TreasuryAccount[]
  /** The buttons. */
  children?: ReactNode
}

/** Search, dates and choices above a list. */
export function FinanceToolbar({ view, accounts, children }: FinanceToolbarProps) {
  const { filters } = view
  const onFilter = (change: Partial<ListFilters>) => view.narrow({ filters: { ...filters, ...change } })
  const date = (name: 'date_from' | 'date_to') => ({
    value: filters[name],
    onChange: (value: string) => onFilter({ [name]: value }),
  })
  const choice = ({ name, all, options }: ReturnType<typeof choicesOf>[number]) => ({
    options,
    placeholder: all,
    value: filters[name],
    onChange: (value: string) => onFilter({ [name]: value }),
  })
  const choices = accounts ? choicesOf(accounts) : []
  const shown = accounts ? filters : { from: filters.date_from, to: filters.date_to }
  return (
    <div className="k-toolbar flex-nowrap!" {...NO_DRAFT}>
      <SearchField className="min-w-32! basis-0!" {...view.searchField} placeholder="ابحث بالسند أو الجهة…" />
      <span className="contents max-[1000px]:hidden">
        {DATES.map(({ name, label }) => (
          <FilterDay
            key={name}
            clearable
            aria-label={label}
            title={label}
            className="h-9 w-auto flex-none"
            {...date(name)}
          />
        ))}
        {choices.map((field) => (
          <SelectField key={field.name} aria-label={field.label} className={BAR_FIELD} {...choice(field)} />
        ))}
      </span>
      {/* A narrow window has no room for them beside the search. */}
      <span className="hidden max-[1000px]:contents">
        <FilterPopover
          activeCount={Object.values(shown).filter(Boolean).length}
          onApply={() => {}}
          onClear={() => onFilter(NO_FILTERS)}
        >
          {DATES.map(({ name, label }) => (
            <LabeledField key={name} label={label}>
              <FilterDay clearable {...date(name)} />
            </LabeledField>
          ))}
          {choices.map((field) => (
            <LabeledField key={field.name} label={field.label}>
              <SelectField {...choice(field)} />
            </LabeledField>
          ))}
        </FilterPopover>
      </span>
      {children}
    </div>
  )
}

export const CreateButton = ({ label, onClick }: { label: string; onClick: () => void }) => (
  <button type="button" className="k-btn primary" onClick={onClick}>
    <Plus className="i" />
    {label}
  </button>
)
