import type { SectionReports } from '../../../api/kestav/reports'
import { Sentence } from '../../../ui/Sentence'
import { BarList } from '../blocks/BarList'
import { dateColumn, moneyColumn, textColumn } from '../blocks/cells'
import { type ReportColumn, ReportTable } from '../blocks/ReportTable'
import { SectionPanel } from '../blocks/SectionPanel'
import { SummaryCards } from '../blocks/SummaryCards'
import { OptionChoice } from './OptionChoice'
import { type SectionProps, turnPage } from './sectionProps'

const GROUPINGS = {
  category: 'التصنيف',
  employee: 'الموظف',
  branch: 'الفرع',
  account: 'الحساب المالي',
  month: 'الفترة',
}

const COLUMNS: ReportColumn<SectionReports['expenses']['rows'][number]>[] = [
  dateColumn(),
  { id: 'id', header: 'رقم العملية', width: '90px', cell: ({ id }) => <span className="k-ltr">#{id}</span> },
  textColumn('category', 'التصنيف'),
  {
    id: 'description',
    header: 'الوصف',
    width: '20%',
    cell: ({ description }) => (
      <span className="two" title={description}>
        <Sentence text={description || '—'} />
      </span>
    ),
  },
  moneyColumn('amount', 'المبلغ'),
  textColumn('employee', 'الموظف'),
  textColumn('branch', 'الفرع'),
  textColumn('payment_method', 'طريقة الدفع', { width: '90px' }),
  textColumn('account', 'الحساب'),
]

export function ExpensesSection({ data, options, setOptions }: SectionProps<'expenses'>) {
  const { metrics, breakdown, rows, pagination } = data
  const { change_pct } = metrics
  return (
    <>
      <SummaryCards
        items={[
          { label: 'إجمالي المصاريف', value: metrics.total, money: true, tone: 'bad' },
          { label: 'عدد عمليات الصرف', value: metrics.count },
          {
            label: 'أكبر تصنيف',
            value: breakdown.by === 'category' ? (breakdown.rows[0]?.amount ?? 0) : null,
            money: true,
          },
          {
            label: 'التغير عن الفترة السابقة',
            value: change_pct,
            suffix: '%',
            tone: change_pct === null ? undefined : change_pct > 0 ? 'bad' : 'good',
          },
        ]}
      />
      <SectionPanel
        title="المصاريف حسب"
        actions={
          <OptionChoice
            label="تجميع المصاريف"
            choices={GROUPINGS}
            value={options.by}
            onChange={(by) => setOptions({ by, page: 1 })}
          />
        }
      >
        <BarList rows={breakdown.rows} />
      </SectionPanel>
      <SectionPanel title="عمليات الصرف">
        <ReportTable
          label="عمليات الصرف"
          columns={COLUMNS}
          rows={rows}
          rowKey={({ id }) => id}
          pagination={pagination}
          onPage={turnPage(setOptions)}
        />
      </SectionPanel>
    </>
  )
}
