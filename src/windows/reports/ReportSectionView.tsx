import { ArrowRight } from 'lucide-react'
import type { ComponentType } from 'react'
import type { ReportSection } from '../../../shared/reports'
import { toApiError } from '../../api/errors'
import type { ReportFilter, ReportOptions, ReportPagination, SectionReports } from '../../api/kestav/reports'
import { useScope } from '../../state/session'
import { FailedState } from '../../ui/FailedState'
import type { Icon } from '../../ui/icon'
import { usePageInRange } from '../../ui/lists/usePageInRange'
import { useRead } from '../../ui/lists/useRead'
import { failureMessage } from '../../ui/writes/failures'
import { sectionQuery } from './queries'
import { SECTION_ICONS, SECTION_TITLES } from './reportSections'
import type { SectionProps } from './sections/sectionProps'
import { SECTION_VIEWS } from './sections/sectionViews'

type ReportSectionViewProps<Section extends ReportSection> = {
  section: Section
  filter: ReportFilter
  options: ReportOptions
  onOptions: (options: ReportOptions) => void
  active: boolean
  onBack: () => void
}

/** One section of the reports under its title, with the way back to the dashboard. */
export function ReportSectionView<Section extends ReportSection>(props: ReportSectionViewProps<Section>) {
  const { section, filter, options, onOptions, active, onBack } = props
  const read = useRead({ ...sectionQuery(useScope(), section, filter, options), enabled: active })
  const { error, isFetching, isPlaceholderData, refetch } = read
  // The right to see the figures may have gone since they were read.
  const data = error && toApiError(error).kind === 'forbidden' ? undefined : read.data
  const setOptions = (change: ReportOptions) => onOptions({ ...options, ...change })
  usePageInRange(options.page ?? 1, isPlaceholderData ? undefined : pagesOf(data), (page) => setOptions({ page }))

  const title = SECTION_TITLES[section]
  const SectionIcon: Icon = SECTION_ICONS[section]
  const View: ComponentType<SectionProps<Section>> = SECTION_VIEWS[section]
  return (
    <>
      <header className="report-head">
        <button type="button" className="k-btn" onClick={onBack}>
          <ArrowRight className="i s" />
          لوحة التقارير
        </button>
        <span className="k-tile sm" data-accent="violet">
          <SectionIcon className="i" />
        </span>
        <h2>{title}</h2>
        {data && (
          <span className="k-chip k-ltr">
            {data.filters.date_from} — {data.filters.date_to}
          </span>
        )}
        {isFetching && <span className="k-faint">جارٍ التحديث…</span>}
      </header>
      {data ? (
        <div className="report-content" data-outdated={isPlaceholderData || undefined}>
          <View data={data} options={options} setOptions={setOptions} />
        </div>
      ) : error ? (
        <FailedState message={failureMessage(error)} onRetry={() => void refetch()} />
      ) : (
        <section className="report-waiting" aria-busy="true" aria-label={`جارٍ تحميل ${title}`}>
          <span className="k-bar" />
          <span className="k-bar tall" />
        </section>
      )}
    </>
  )
}

const pagesOf = (report: SectionReports[ReportSection] | undefined) =>
  report && 'pagination' in report ? (report.pagination as ReportPagination).total_pages : undefined
