import { ChartColumn, ChartLine, Info } from 'lucide-react'
import { useMemo, useState } from 'react'
import type { ReportSection } from '../../../../shared/reports'
import type { ReportFilter } from '../../../api/kestav/reports'
import { useScope } from '../../../state/session'
import { FailedState } from '../../../ui/FailedState'
import { SegmentedChoice } from '../../../ui/fields/SegmentedChoice'
import { useRead } from '../../../ui/lists/useRead'
import { failureMessage } from '../../../ui/writes/failures'
import { SectionPanel } from '../blocks/SectionPanel'
import { AreaChart } from '../charts/AreaChart'
import { ChartLegend, GroupedBarChart } from '../charts/GroupedBarChart'
import { seriesLabels } from '../charts/seriesLabel'
import { dashboardQuery } from '../queries'
import { AreaPanels } from './AreaPanels'
import { KpiCard } from './KpiCard'

const GRAINS = [
  { value: 'day', label: 'يومي' },
  { value: 'month', label: 'شهري' },
  { value: 'year', label: 'سنوي' },
]
const PERIODS = ['هذه الفترة', 'الفترة السابقة', 'نفس الفترة من العام الماضي']

type ReportsDashboardProps = { filter: ReportFilter; active: boolean; onOpen: (section: ReportSection) => void }

/** Where the company stands, with the way into each section. */
export function ReportsDashboard({ filter, active, onOpen }: ReportsDashboardProps) {
  const [grain, setGrain] = useState('day')
  const { data, error, isPlaceholderData, refetch } = useRead({
    ...dashboardQuery(useScope(), filter, grain),
    enabled: active,
  })
  const movement = useMemo(() => {
    const series = data?.sales_series ?? []
    const labels = seriesLabels(series.map(({ key }) => key))
    return series.map(({ key, amount }, index) => ({ key, label: labels[index] ?? key, value: amount }))
  }, [data])
  if (!data) {
    return error ? <FailedState message={failureMessage(error)} onRetry={() => void refetch()} /> : <Waiting />
  }
  return (
    <div className="report-content" data-outdated={isPlaceholderData || undefined}>
      {data.employee_scoped && (
        <p className="k-note">
          <Info className="i" />
          فلتر الموظف يطبّق على المبيعات والفواتير والمصاريف والمشتريات المسجلة باسمه. النقد والمخزون والديون العامة لا
          تُنسب لموظف.
        </p>
      )}
      <section className="k-panel k-strip k-kpis" aria-label="المؤشرات">
        {data.kpis.map((kpi) => (
          <KpiCard key={kpi.key} kpi={kpi} onOpen={onOpen} />
        ))}
      </section>
      <div className="report-pair">
        <SectionPanel
          title="حركة المبيعات"
          icon={ChartLine}
          onOpen={() => onOpen('sales')}
          actions={
            <SegmentedChoice size="small" label="تجميع المبيعات" value={grain} options={GRAINS} onChange={setGrain} />
          }
        >
          <AreaChart label="حركة المبيعات" points={movement} />
        </SectionPanel>
        <SectionPanel title="مقارنة الفترات" icon={ChartColumn} actions={<ChartLegend series={PERIODS} />}>
          <GroupedBarChart
            label="مقارنة الفترات"
            series={PERIODS}
            groups={data.comparison.map(({ key, label, current, previous, last_year }) => ({
              key,
              label,
              values: [current, previous, last_year],
            }))}
          />
        </SectionPanel>
      </div>
      <AreaPanels sections={data.sections} onOpen={onOpen} />
      {!data.allowed.profit && (
        <p className="report-none">الأرباح والتدفق النقدي تظهر لمن يملك صلاحية «رؤية التقرير المالي الشامل».</p>
      )}
    </div>
  )
}

const Waiting = () => (
  <section className="report-waiting" aria-busy="true" aria-label="جارٍ تحميل التقارير">
    <div className="k-panel k-strip k-kpis">
      {['1', '2', '3', '4', '5', '6'].map((place) => (
        <div key={place} className="k-fig">
          <span className="k-bar" />
          <span className="k-bar" />
        </div>
      ))}
    </div>
    <div className="report-pair">
      <span className="k-bar tall" />
      <span className="k-bar tall" />
    </div>
  </section>
)
