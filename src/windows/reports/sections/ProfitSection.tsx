import { Equal, Minus, Plus } from 'lucide-react'
import type { ProfitStatement } from '../../../api/kestav/reports'
import { Money } from '../../../ui/Money'
import { SectionPanel } from '../blocks/SectionPanel'
import { SummaryCards } from '../blocks/SummaryCards'
import { ChartLegend, GroupedBarChart } from '../charts/GroupedBarChart'
import { seriesLabels } from '../charts/seriesLabel'
import { OptionChoice } from './OptionChoice'
import type { SectionProps } from './sectionProps'

const GRAINS = { day: 'يومي', month: 'شهري', year: 'سنوي' }
const SERIES = ['صافي الإيرادات', 'صافي الربح']

const SIGNS = {
  plus: { icon: Plus, className: 'i s k-good' },
  minus: { icon: Minus, className: 'i s k-bad' },
  equals: { icon: Equal, className: 'i s' },
}
type Line = {
  label: string
  sign: keyof typeof SIGNS
  amount: (statement: ProfitStatement) => number
  /** Left out when it is 0 in both periods. */
  optional?: boolean
}

const LINES: Line[] = [
  { label: 'الإيرادات', sign: 'plus', amount: ({ gross_revenue }) => gross_revenue },
  { label: 'المرتجعات', sign: 'minus', amount: ({ returns }) => returns },
  { label: 'الخصومات', sign: 'minus', amount: ({ discounts }) => discounts },
  { label: 'صافي الإيرادات', sign: 'equals', amount: ({ net_revenue }) => net_revenue },
  { label: 'تكلفة البضاعة المباعة', sign: 'minus', amount: ({ cogs }) => cogs },
  { label: 'إجمالي الربح', sign: 'equals', amount: ({ gross_profit }) => gross_profit },
  { label: 'المصاريف التشغيلية', sign: 'minus', amount: ({ operating_expenses }) => operating_expenses },
  {
    label: 'صافي خسائر المخزون / العكس',
    sign: 'minus',
    amount: ({ inventory_losses }) => inventory_losses,
    optional: true,
  },
  {
    label: 'الاستهلاك ومصاريف أخرى',
    sign: 'minus',
    // The losses have a line of their own.
    amount: ({ other_expenses, inventory_losses }) => other_expenses - inventory_losses,
  },
  { label: 'صافي الربح', sign: 'equals', amount: ({ net_profit }) => net_profit },
]

export function ProfitSection({ data, options, setOptions }: SectionProps<'profit'>) {
  const { statement, previous, margins, trend } = data
  const labels = seriesLabels(trend.map(({ key }) => key))
  const lines = LINES.filter(({ optional, amount }) => !optional || amount(statement) !== 0 || amount(previous) !== 0)
  return (
    <>
      <SummaryCards
        items={[
          { label: 'صافي الإيرادات', value: statement.net_revenue, money: true },
          { label: 'إجمالي الربح', value: statement.gross_profit, money: true },
          {
            label: 'صافي الربح',
            value: statement.net_profit,
            money: true,
            tone: statement.net_profit >= 0 ? 'good' : 'bad',
          },
          { label: 'هامش الربح الإجمالي', value: margins.gross_margin_pct, suffix: '%' },
          { label: 'هامش صافي الربح', value: margins.net_margin_pct, suffix: '%' },
        ]}
      />
      <div className="report-pair">
        <SectionPanel title="قائمة الدخل">
          <table className="report-statement" aria-label="قائمة الدخل">
            <thead>
              <tr>
                <th>البند</th>
                <th>هذه الفترة</th>
                <th>الفترة السابقة</th>
              </tr>
            </thead>
            <tbody>
              {lines.map(({ label, sign, amount }) => {
                const { icon: Sign, className } = SIGNS[sign]
                return (
                  <tr key={label} className={sign === 'equals' ? 'strong' : undefined}>
                    <td>
                      <Sign className={className} />
                      {label}
                    </td>
                    <td>
                      <Money exact amount={amount(statement)} />
                    </td>
                    <td className="k-soft">
                      <Money exact amount={amount(previous)} />
                    </td>
                  </tr>
                )
              })}
            </tbody>
          </table>
          <p className="report-note">
            صافي الربح محاسبي (مبيعات مسجّلة − التكلفة − المصاريف) ولا يساوي النقد الموجود فعلياً؛ راجع تقرير التدفق
            النقدي.
          </p>
        </SectionPanel>
        <SectionPanel
          title="تطور الربح"
          actions={
            <>
              <ChartLegend series={SERIES} />
              <OptionChoice
                label="تجميع"
                choices={GRAINS}
                value={options.grain ?? 'month'}
                onChange={(grain) => setOptions({ grain })}
              />
            </>
          }
        >
          <GroupedBarChart
            label="تطور الإيرادات وصافي الربح"
            series={SERIES}
            groups={trend.map(({ key, revenue, net_profit }, index) => ({
              key,
              label: labels[index] ?? key,
              values: [revenue, net_profit],
            }))}
          />
        </SectionPanel>
      </div>
    </>
  )
}
