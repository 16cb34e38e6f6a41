import { formatNumber } from '../../../format'
import { invoiceColumns } from '../blocks/invoiceColumns'
import { ReportTable } from '../blocks/ReportTable'
import { SectionPanel } from '../blocks/SectionPanel'
import { SummaryCards } from '../blocks/SummaryCards'
import { OptionChoice } from './OptionChoice'
import { type SectionProps, turnPage } from './sectionProps'

const COLUMNS = invoiceColumns('payment')

export function InvoicesSection({ data, options, setOptions }: SectionProps<'invoices'>) {
  const { metrics, rows, pagination } = data
  const counted = (label: string, count: number) => `${label} (${formatNumber(count)})`
  return (
    <>
      <SummaryCards
        items={[
          { label: 'إجمالي الفواتير', value: metrics.total },
          { label: 'قيمة الفواتير السارية', value: metrics.amount, money: true },
          { label: 'المتبقي للتحصيل', value: metrics.outstanding, money: true, tone: 'warn' },
          { label: 'الملغاة', value: metrics.cancelled, tone: 'bad' },
          { label: 'المرتجعة', value: metrics.returned },
        ]}
      />
      <SectionPanel
        title="الفواتير"
        actions={
          <OptionChoice
            label="الحالة"
            choices={{
              all: counted('الكل', metrics.total),
              paid: counted('المدفوعة', metrics.paid),
              partial: counted('الجزئية', metrics.partial),
              credit: counted('الآجلة', metrics.credit),
              cancelled: counted('الملغاة', metrics.cancelled),
              returned: counted('المرتجعة', metrics.returned),
            }}
            value={options.state}
            onChange={(state) => setOptions({ state, page: 1 })}
          />
        }
      >
        <ReportTable
          label="الفواتير"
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
