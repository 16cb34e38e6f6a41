import type { HrLookups } from '../../api/kestav/hr'
import { FilterPopover } from '../../ui/dialogs/FilterPopover'
import { LabeledField } from '../../ui/fields/LabeledField'
import { SelectField } from '../../ui/fields/SelectField'
import type { useListView } from '../../ui/lists/useListView'
import { HrDictionary, type HrTab, toSelectOptions, wordOptions } from './hrWords'

export const NO_FILTERS = { status: '', department_id: '', branch_id: '' }
type Filters = typeof NO_FILTERS

const STATES = wordOptions(HrDictionary, ['active', 'suspended', 'leave', 'terminated'])

type HrFiltersProps = { view: ReturnType<typeof useListView<HrTab, Filters>>; lookups: HrLookups | undefined }

/** What narrows the lists of all tabs. Each choice takes effect at once. */
export function HrFilters({ view, lookups }: HrFiltersProps) {
  const choice = (name: keyof Filters) => ({
    value: view.filters[name],
    onChange: (value: string) => view.applyFilters({ ...view.filters, [name]: value }),
  })
  return (
    <FilterPopover {...view.filterPopover}>
      <p className="full text-xs text-ink-faint">تصفية الموظفين والسجلات حسب الحالة والقسم والفرع</p>
      <LabeledField label="الحالة الوظيفية" wide>
        <SelectField {...choice('status')} placeholder="الحالة: الكل" options={STATES} />
      </LabeledField>
      <LabeledField label="القسم">
        <SelectField
          {...choice('department_id')}
          disabled={!lookups}
          placeholder="القسم: الكل"
          options={toSelectOptions(lookups?.departments ?? [])}
        />
      </LabeledField>
      <LabeledField label="الفرع">
        <SelectField
          {...choice('branch_id')}
          disabled={!lookups}
          placeholder="الفروع المتاحة"
          options={toSelectOptions(lookups?.branches ?? [])}
        />
      </LabeledField>
    </FilterPopover>
  )
}
