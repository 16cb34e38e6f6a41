import type { SectionReports } from '../../../api/kestav/reports'
import { Money } from '../../../ui/Money'
import { Sentence } from '../../../ui/Sentence'
import { dateColumn, EntityLink, LatinText, moneyColumn, ReferenceText, textColumn } from '../blocks/cells'
import { type ReportColumn, ReportTable } from '../blocks/ReportTable'
import { SectionPanel } from '../blocks/SectionPanel'
import { SummaryCards } from '../blocks/SummaryCards'
import { type SectionProps, turnPage } from './sectionProps'

type Report = SectionReports['cash']
type Movement = Report['rows'][number]

const ACCOUNT_COLUMNS: ReportColumn<Report['accounts'][number]>[] = [
  { id: 'name', header: 'الحساب', cell: ({ name }) => <b>{name}</b> },
  { id: 'type', header: 'النوع', cell: ({ is_cash }) => (is_cash ? 'صندوق نقدي' : 'بنك / محفظة') },
  { id: 'opening', header: 'الرصيد الافتتاحي', cell: ({ opening }) => <Money exact amount={opening} /> },
  { id: 'in', header: 'الداخل', cell: ({ cash_in }) => <Money exact amount={cash_in} className="k-good" /> },
  { id: 'out', header: 'الخارج', cell: ({ cash_out }) => <Money exact amount={cash_out} className="k-bad" /> },
  { id: 'closing', header: 'الرصيد', cell: ({ closing }) => <Money exact amount={closing} /> },
  { id: 'last', header: 'آخر حركة', cell: ({ last_movement }) => <LatinText>{last_movement}</LatinText> },
]

const MOVEMENT_COLUMNS: ReportColumn<Movement>[] = [
  dateColumn(),
  textColumn('account', 'الحساب'),
  { id: 'type', header: 'نوع الحركة', width: '90px', cell: ({ is_transfer, type }) => (is_transfer ? 'تحويل' : type) },
  {
    id: 'reference',
    header: 'المرجع',
    cell: ({ invoice_id, reference }) =>
      invoice_id ? (
        <EntityLink kind="invoice" id={invoice_id}>
          <span className="k-ltr">#{invoice_id}</span>
        </EntityLink>
      ) : (
        <span className="k-faint">
          <ReferenceText>{reference}</ReferenceText>
        </span>
      ),
  },
  {
    id: 'reason',
    header: 'البيان',
    cell: ({ reason, description }) => (
      <span className="two" title={description}>
        <Sentence text={reason} />
      </span>
    ),
  },
  { id: 'in', header: 'داخل', cell: ({ cash_in }) => <Money exact amount={cash_in || null} className="k-good" /> },
  { id: 'out', header: 'خارج', cell: ({ cash_out }) => <Money exact amount={cash_out || null} className="k-bad" /> },
  { id: 'balance', header: 'الرصيد', cell: ({ balance }) => <Money exact amount={balance} /> },
]

const TRANSFER_COLUMNS: ReportColumn<Report['transfers'][number]>[] = [
  dateColumn(),
  textColumn('from', 'من'),
  textColumn('to', 'إلى'),
  moneyColumn('amount', 'المبلغ'),
  textColumn('note', 'ملاحظة', { width: '30%' }),
]

export function CashSection({ data, setOptions }: SectionProps<'cash'>) {
  const { metrics, accounts, rows, pagination, transfers } = data
  return (
    <>
      <SummaryCards
        items={[
          { label: 'الرصيد الافتتاحي', value: metrics.opening, money: true },
          { label: 'إجمالي المقبوضات', value: metrics.cash_in, money: true, tone: 'good' },
          { label: 'إجمالي المدفوعات', value: metrics.cash_out, money: true, tone: 'bad' },
          { label: 'الرصيد في نهاية الفترة', value: metrics.closing, money: true },
          { label: 'التحويلات بين الحسابات', value: metrics.transfers, money: true },
        ]}
      />
      <SectionPanel title="الحسابات المالية">
        <ReportTable label="الحسابات المالية" columns={ACCOUNT_COLUMNS} rows={accounts} rowKey={({ id }) => id} />
      </SectionPanel>
      <SectionPanel title="الحركات">
        <ReportTable
          label="حركات الحسابات"
          columns={MOVEMENT_COLUMNS}
          rows={rows}
          rowKey={({ date, reference }) => `${date}-${reference}`}
          pagination={pagination}
          onPage={turnPage(setOptions)}
        />
      </SectionPanel>
      <SectionPanel title="التحويلات بين الحسابات">
        <p className="report-note">التحويل بين حسابين داخليين لا يُحتسب إيراداً ولا مصروفاً.</p>
        <ReportTable label="التحويلات" columns={TRANSFER_COLUMNS} rows={transfers} rowKey={({ id }) => id} />
      </SectionPanel>
    </>
  )
}
