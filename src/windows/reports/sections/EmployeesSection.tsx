import type { SectionReports } from '../../../api/kestav/reports'
import { countColumn, EntityLink, moneyColumn } from '../blocks/cells'
import { type ReportColumn, ReportTable } from '../blocks/ReportTable'
import { SectionPanel } from '../blocks/SectionPanel'
import { SummaryCards } from '../blocks/SummaryCards'
import { OptionChoice } from './OptionChoice'
import type { SectionProps } from './sectionProps'

type Column = ReportColumn<SectionReports['employees']['rows'][number]>

const profit: Column = moneyColumn('profit', 'الربح', () => 'k-good')
const COLUMNS: Column[] = [
  {
    id: 'name',
    header: 'الموظف',
    cell: ({ employee_id, name }) => (
      <EntityLink kind="employee" id={employee_id}>
        {name}
      </EntityLink>
    ),
  },
  moneyColumn('sales', 'المبيعات'),
  countColumn('orders', 'عدد الطلبات'),
  moneyColumn('average', 'متوسط الطلب'),
  moneyColumn('collections', 'التحصيلات'),
  moneyColumn('discounts', 'الخصومات'),
  moneyColumn('returns', 'المرتجعات'),
  profit,
  moneyColumn('commission', 'العمولة'),
]
const WITHOUT_PROFIT = COLUMNS.filter((column) => column !== profit)

export function EmployeesSection({ data, options, setOptions }: SectionProps<'employees'>) {
  const { totals, show_profit, rows } = data
  return (
    <>
      <SummaryCards
        items={[
          { label: 'إجمالي المبيعات', value: totals.sales, money: true },
          { label: 'عدد الطلبات', value: totals.orders },
          { label: 'التحصيلات', value: totals.collections, money: true, tone: 'good' },
          { label: 'الخصومات', value: totals.discounts, money: true, tone: 'warn' },
          { label: 'العمولات', value: totals.commission, money: true },
        ]}
      />
      <SectionPanel
        title="أداء الموظفين"
        actions={
          <OptionChoice
            label="الترتيب"
            choices={{
              sales: 'المبيعات',
              collections: 'التحصيل',
              ...(show_profit && { profit: 'الربح' }),
              orders: 'عدد الطلبات',
            }}
            value={options.sort}
            onChange={(sort) => setOptions({ sort })}
          />
        }
      >
        <ReportTable
          label="أداء الموظفين"
          columns={show_profit ? COLUMNS : WITHOUT_PROFIT}
          rows={rows}
          rowKey={({ employee_id }) => employee_id}
        />
      </SectionPanel>
    </>
  )
}
