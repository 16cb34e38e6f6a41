import { BarList } from '../blocks/BarList'
import { invoiceColumns } from '../blocks/invoiceColumns'
import { ReportTable } from '../blocks/ReportTable'
import { SectionPanel } from '../blocks/SectionPanel'
import { SummaryCards } from '../blocks/SummaryCards'
import { AreaChart } from '../charts/AreaChart'
import { ChangeBadge, gainTone } from '../charts/ChangeBadge'
import { seriesLabels } from '../charts/seriesLabel'
import { OptionChoice } from './OptionChoice'
import { type SectionProps, turnPage } from './sectionProps'

const GROUPINGS = {
  day: 'اليوم',
  week: 'الأسبوع',
  month: 'الشهر',
  product: 'المنتج',
  category: 'التصنيف',
  employee: 'الموظف',
  branch: 'الفرع',
  customer: 'العميل',
  payment: 'طريقة الدفع',
}
const TIMES = ['day', 'week', 'month']
const COLUMNS = invoiceColumns('branch')

export function SalesSection({ data, options, setOptions }: SectionProps<'sales'>) {
  const { metrics, breakdown, rows, pagination } = data
  const { by = 'day' } = options
  const labels = seriesLabels(breakdown.rows.map(({ label }) => label))
  return (
    <>
      <SummaryCards
        items={[
          { label: 'إجمالي المبيعات', value: metrics.gross, money: true },
          { label: 'صافي المبيعات', value: metrics.net, money: true },
          { label: 'عدد الفواتير', value: metrics.invoices },
          { label: 'المنتجات المباعة', value: metrics.items },
          { label: 'متوسط الفاتورة', value: metrics.average, money: true },
          { label: 'الخصومات', value: metrics.discounts, money: true, tone: 'warn' },
          { label: 'المرتجعات', value: metrics.returns, money: true, tone: 'bad' },
          { label: 'تكلفة البضاعة المباعة', value: metrics.cogs, money: true },
          { label: 'إجمالي الربح', value: metrics.gross_profit, money: true, tone: 'good' },
        ]}
      />
      <SectionPanel
        title="المبيعات حسب"
        actions={
          <>
            <ChangeBadge pct={metrics.change_pct} tone={gainTone(metrics.change_pct)} />
            <OptionChoice
              label="تجميع المبيعات"
              choices={GROUPINGS}
              value={options.by}
              onChange={(by) => setOptions({ by, page: 1 })}
            />
          </>
        }
      >
        {TIMES.includes(by) ? (
          <AreaChart
            wide
            label="المبيعات حسب الفترة"
            points={breakdown.rows.map(({ key, amount }, index) => ({
              key,
              label: labels[index] ?? key,
              value: amount,
            }))}
          />
        ) : (
          <BarList rows={breakdown.rows} />
        )}
      </SectionPanel>
      <SectionPanel title="الفواتير">
        <ReportTable
          label="فواتير المبيعات"
          columns={COLUMNS}
          rows={rows}
          rowKey={({ id, date }) => `${id}-${date}`}
          pagination={pagination}
          onPage={turnPage(setOptions)}
        />
      </SectionPanel>
    </>
  )
}
