import type { ReportSection } from '../../../shared/reports'
import { REPORT_PERIODS, type ReportFilter, type ReportsMeta } from '../../api/kestav/reports'
import { FilterDay } from '../../ui/fields/FilterDate'
import { SearchSelect } from '../../ui/fields/SearchSelect'
import { PERIOD_LABELS } from './reportFilters'
import { SECTION_ICONS, SECTION_TITLES } from './reportSections'

const PERIODS = REPORT_PERIODS.map((value) => ({ value, label: PERIOD_LABELS[value] }))

/** The dashboard, or one section. */
export type ReportView = 'dashboard' | ReportSection

type ReportFilterBarProps = {
  filter: ReportFilter
  onFilter: (filter: ReportFilter) => void
  view: ReportView
  onView: (view: ReportView) => void
  sections: readonly ReportSection[]
  meta: ReportsMeta | undefined
}

/** What the reports are about, and which of them shows. */
export function ReportFilterBar({ filter, onFilter, view, onView, sections, meta }: ReportFilterBarProps) {
  const change = (part: Partial<ReportFilter>) => onFilter({ ...filter, ...part })
  const named = (all: string, records: { id: number; name: string }[] = []) => [
    { value: 0, label: all },
    ...records.map(({ id, name }) => ({ value: id, label: name })),
  ]
  return (
    <>
      <SearchSelect
        captioned
        label="الفترة الزمنية"
        value={filter.period}
        options={PERIODS}
        onChange={(period) => change({ period })}
      />
      {filter.period === 'custom' && (
        <div className="k-toolbar">
          <FilterDay
            className="report-day"
            aria-label="من تاريخ"
            value={filter.dateFrom}
            max={filter.dateTo || '9999-12-31'}
            onChange={(dateFrom) => change({ dateFrom })}
          />
          <span className="k-faint">—</span>
          <FilterDay
            className="report-day"
            aria-label="إلى تاريخ"
            value={filter.dateTo}
            min={filter.dateFrom || undefined}
            onChange={(dateTo) => change({ dateTo })}
          />
        </div>
      )}
      {meta?.can_pick_branch && (
        <SearchSelect
          captioned
          label="الفرع"
          value={filter.branchId ?? 0}
          options={named('كل الفروع', meta.branches)}
          onChange={(id) => change({ branchId: id || undefined })}
        />
      )}
      <SearchSelect
        captioned
        searchable
        label="الموظف"
        value={filter.employeeId ?? 0}
        options={named('كل الموظفين', meta?.employees)}
        onChange={(id) => change({ employeeId: id || undefined })}
      />
      <SearchSelect<ReportView>
        captioned
        searchable={false}
        label="نوع التقرير"
        value={view}
        options={[
          { value: 'dashboard', label: 'كل أنواع التقارير' },
          ...sections.map((section) => ({
            value: section,
            label: SECTION_TITLES[section],
            icon: SECTION_ICONS[section],
          })),
        ]}
        onChange={onView}
      />
    </>
  )
}
