import type { SectionReports } from '../../../api/kestav/reports'
import { BarList } from '../blocks/BarList'
import { countColumn, dateColumn, EntityLink, LatinText, moneyColumn, textColumn } from '../blocks/cells'
import { type ReportColumn, ReportTable } from '../blocks/ReportTable'
import { SectionPanel } from '../blocks/SectionPanel'
import { SummaryCards } from '../blocks/SummaryCards'
import { OptionChoice } from './OptionChoice'
import { type SectionProps, turnPage } from './sectionProps'

const TABS = { purchases: 'المشتريات', suppliers: 'الموردون', debts: 'ديون الموردين' }

type Row = SectionReports['purchases']['rows'][number]
type Purchase = Extract<Row, { purchase_id: number }>
type Supplier = Extract<Row, { balance: number }>

const owed = (value: number) => value > 0 && 'k-bad'

const PURCHASE_COLUMNS: ReportColumn<Purchase>[] = [
  dateColumn(),
  { id: 'no', header: 'الفاتورة', cell: ({ invoice_no }) => <LatinText>{invoice_no}</LatinText> },
  {
    id: 'supplier',
    header: 'المورد',
    cell: ({ supplier_id, supplier }) => (
      <EntityLink kind="supplier" id={supplier_id}>
        {supplier || '—'}
      </EntityLink>
    ),
  },
  moneyColumn('amount', 'المبلغ'),
  moneyColumn('paid', 'المدفوع'),
  moneyColumn('remaining', 'المتبقي', owed),
  {
    id: 'status',
    header: 'الحالة',
    width: '100px',
    cell: ({ remaining }) => (remaining > 0 ? 'غير مسددة' : 'مسددة'),
  },
]

const SUPPLIER_COLUMNS: ReportColumn<Supplier>[] = [
  {
    id: 'name',
    header: 'المورد',
    cell: ({ supplier_id, name }) => (
      <EntityLink kind="supplier" id={supplier_id}>
        {name}
      </EntityLink>
    ),
  },
  moneyColumn('purchases', 'مشتريات الفترة'),
  countColumn('invoices', 'عدد الفواتير'),
  moneyColumn('total_paid', 'إجمالي المدفوع'),
  moneyColumn('balance', 'الرصيد المستحق', owed),
  textColumn('last_purchase', 'آخر عملية شراء', { className: 'k-ltr' }),
]

export function PurchasesSection({ data, options, setOptions }: SectionProps<'purchases'>) {
  const { tab, metrics, by_supplier, rows, pagination } = data
  const paging = { pagination, onPage: turnPage(setOptions) }
  return (
    <>
      <SummaryCards
        items={[
          { label: 'إجمالي المشتريات', value: metrics.amount, money: true },
          { label: 'عدد فواتير الشراء', value: metrics.count },
          { label: 'الكميات المستلمة', value: metrics.quantity },
          { label: 'المدفوع', value: metrics.paid, money: true, tone: 'good' },
          { label: 'المتبقي من مشتريات الفترة', value: metrics.remaining, money: true, tone: 'warn' },
          { label: 'ديون الموردين (كل الفترات)', value: metrics.supplier_debts, money: true, tone: 'bad' },
        ]}
      />
      <SectionPanel title="المشتريات حسب المورد">
        <BarList
          rows={by_supplier.map(({ supplier_id, name, count, amount }) => ({
            key: String(supplier_id ?? ''),
            label: name,
            count,
            amount,
          }))}
        />
      </SectionPanel>
      <SectionPanel
        title="التفاصيل"
        actions={
          <OptionChoice
            label="القسم"
            choices={TABS}
            value={options.tab}
            onChange={(tab) => setOptions({ tab, page: 1 })}
          />
        }
      >
        {tab === 'suppliers' ? (
          <ReportTable
            key="suppliers"
            label="الموردون"
            columns={SUPPLIER_COLUMNS}
            rows={rows.filter((row) => 'balance' in row)}
            rowKey={({ supplier_id }) => supplier_id}
            {...paging}
          />
        ) : (
          <ReportTable
            key="purchases"
            label={tab === 'debts' ? 'ديون الموردين' : 'فواتير الشراء'}
            columns={PURCHASE_COLUMNS}
            rows={rows.filter((row) => 'purchase_id' in row)}
            rowKey={({ purchase_id }) => purchase_id}
            {...paging}
          />
        )}
      </SectionPanel>
    </>
  )
}
