import type { AmountLine } from '../../../api/kestav/reports'
import { Money } from '../../../ui/Money'
import { BarList } from '../blocks/BarList'
import { SectionPanel } from '../blocks/SectionPanel'
import { SummaryCards } from '../blocks/SummaryCards'
import { ChartLegend, GroupedBarChart } from '../charts/GroupedBarChart'
import { seriesLabels } from '../charts/seriesLabel'
import { OptionChoice } from './OptionChoice'
import type { SectionProps } from './sectionProps'

const GRAINS = { day: 'يومي', week: 'أسبوعي', month: 'شهري' }
const SERIES = ['الداخل', 'الخارج']

/** The lines carry no count. */
const bars = (lines: readonly AmountLine[]) => lines.map((line) => ({ ...line, count: 0 }))

export function CashflowSection({ data, options, setOptions }: SectionProps<'cashflow'>) {
  const { flow, series } = data
  const labels = seriesLabels(series.map(({ key }) => key))
  const result = [
    { label: 'الرصيد الافتتاحي', value: flow.opening },
    { label: '+ إجمالي التدفقات الداخلة', value: flow.inflow, className: 'k-good' },
    { label: '− إجمالي التدفقات الخارجة', value: flow.outflow, className: 'k-bad' },
    ...(flow.net_transfers ? [{ label: '± صافي التحويلات مع حسابات خارج الفلتر', value: flow.net_transfers }] : []),
  ]
  return (
    <>
      <SummaryCards
        items={[
          { label: 'الرصيد الافتتاحي', value: flow.opening, money: true },
          { label: 'التدفقات الداخلة', value: flow.inflow, money: true, tone: 'good' },
          { label: 'التدفقات الخارجة', value: flow.outflow, money: true, tone: 'bad' },
          { label: 'صافي التدفق النقدي', value: flow.net, money: true, tone: flow.net >= 0 ? 'good' : 'bad' },
          { label: 'الرصيد النقدي الختامي', value: flow.closing, money: true },
        ]}
      />
      <div className="report-pair">
        <SectionPanel title="التدفقات الداخلة">
          <BarList rows={bars(flow.inflows)} />
        </SectionPanel>
        <SectionPanel title="التدفقات الخارجة">
          <BarList rows={bars(flow.outflows)} />
        </SectionPanel>
      </div>
      <SectionPanel title="النتيجة">
        <div className="rows">
          {result.map(({ label, value, className }) => (
            <div key={label} className="k-row">
              <span className="k-soft">{label}</span>
              <Money exact amount={value} className={className} />
            </div>
          ))}
          <div className="k-row strong">
            <span>= الرصيد النقدي الختامي</span>
            <Money exact amount={flow.closing} />
          </div>
        </div>
        <p className="report-note">
          المبيعات الآجلة غير المحصّلة لا تدخل التدفق النقدي. الرواتب المدفوعة تظهر ضمن المصاريف المدفوعة.
        </p>
      </SectionPanel>
      <SectionPanel
        title="التدفق عبر الزمن"
        actions={
          <>
            <ChartLegend series={SERIES} />
            <OptionChoice
              label="تجميع"
              choices={GRAINS}
              value={options.grain}
              onChange={(grain) => setOptions({ grain })}
            />
          </>
        }
      >
        <GroupedBarChart
          wide
          label="الداخل والخارج"
          series={SERIES}
          groups={series.map(({ key, inflow, outflow }, index) => ({
            key,
            label: labels[index] ?? key,
            values: [inflow, outflow],
          }))}
        />
      </SectionPanel>
    </>
  )
}
