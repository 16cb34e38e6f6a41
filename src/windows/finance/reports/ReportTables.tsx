import type { UseQueryResult } from '@tanstack/react-query'
import {
  type CashFlowReport,
  finance,
  type OperationalReport,
  type OperationalReportName,
  type TrialBalance,
} from '../../../api/kestav/finance'
import { formatAmount } from '../../../ui/formatMoney'
import { DataTable } from '../../../ui/lists/DataTable'
import type { TableColumn } from '../../../ui/lists/tableColumn'
import { tableRead } from '../../../ui/lists/tableRead'
import { useRead } from '../../../ui/lists/useRead'
import { Money } from '../../../ui/Money'
import { Sentence } from '../../../ui/Sentence'
import { wordLabel } from '../../../ui/wordLabel'
import { trialQuery } from '../queries'
import { ACTIVITY_LABELS, LEDGER_REPORTS, type LedgerReport } from './reportKinds'

type Period = { from: string; to: string }
type ReportTableProps<Row extends { id: string | number }> = {
  label: string
  read: UseQueryResult<unknown>
  rows: Row[] | undefined
  columns: TableColumn<Row>[]
  empty: string
}

const ReportTable = <Row extends { id: string | number }>({ read, empty, ...table }: ReportTableProps<Row>) => (
  <DataTable {...table} {...tableRead(read)} emptyTitle={empty} compact />
)

const money = <Row,>(id: string, header: string, amount: (row: Row) => number): TableColumn<Row> => ({
  id,
  header,
  width: '150px',
  cell: (row) => <Money exact amount={amount(row)} />,
})

/** Keeps its line while there is nothing to sum up. */
const Summary = ({ text = '—' }: { text: string | undefined }) => (
  <p className="k-soft flex-none">
    <Sentence text={text} />
  </p>
)

type LedgerRow = TrialBalance['rows'][number]
const ledgerColumns: TableColumn<LedgerRow>[] = [
  { id: 'code', header: 'الرمز', width: '90px', cell: ({ code }) => <span className="k-ltr">{code}</span> },
  { id: 'name', header: 'الحساب', cell: ({ name }) => name },
  money('debit', 'مدين', (row) => row.debit),
  money('credit', 'دائن', (row) => row.credit),
  {
    id: 'balance',
    header: 'الرصيد',
    width: '150px',
    cell: ({ balance }) => (
      <b>
        <Money exact amount={balance} />
      </b>
    ),
  },
]

const SUMMARIES: Partial<Record<LedgerReport, (report: TrialBalance) => string>> = {
  profit: ({ revenue, expenses, profit }) =>
    `الإيراد ${formatAmount(revenue)} · المصروف ${formatAmount(expenses)} · صافي الربح ${formatAmount(profit)}`,
  balance: ({ assets, liabilities, equity, profit }) =>
    `الأصول ${formatAmount(assets)} · الالتزامات ${formatAmount(liabilities)} · الحقوق ${formatAmount(equity)} · الربح المتراكم ${formatAmount(profit)}`,
}

export function LedgerTable({ kind, from, to }: Period & { kind: LedgerReport }) {
  const read = useRead(trialQuery(from, to))
  const { types } = LEDGER_REPORTS[kind]
  const summary = SUMMARIES[kind]
  return (
    <>
      {summary && <Summary text={read.data && summary(read.data)} />}
      <ReportTable
        label="التقرير المحاسبي"
        read={read}
        rows={read.data?.rows.filter(({ type }) => !types || types.some((shown) => shown === type))}
        columns={ledgerColumns}
        empty="لا توجد قيود في الفترة"
      />
    </>
  )
}

type FlowRow = CashFlowReport['activities'][string] & { id: string }
const flowColumns: TableColumn<FlowRow>[] = [
  { id: 'activity', header: 'النشاط', cell: ({ id }) => wordLabel(ACTIVITY_LABELS, id) },
  money('in', 'النقد الداخل', (row) => row.in),
  money('out', 'النقد الخارج', (row) => row.out),
  money('net', 'الصافي', (row) => row.net),
]

export function CashFlowTable({ from, to }: Period) {
  const read = useRead({
    queryKey: ['finance', 'flow', from, to],
    queryFn: () => finance.cashFlow({ date_from: from, date_to: to }),
    placeholderData: undefined,
  })
  return (
    <ReportTable
      label="التدفق النقدي"
      read={read}
      rows={read.data && Object.entries(read.data.activities).map(([id, flow]) => ({ id, ...flow }))}
      columns={flowColumns}
      empty="لا توجد حركات نقدية"
    />
  )
}

const operationalColumns: TableColumn<OperationalReport['rows'][number]>[] = [
  { id: 'name', header: 'الجهة', cell: ({ name }) => name },
  { id: 'reference', header: 'المستند', cell: ({ reference }) => reference },
  { id: 'date', header: 'التاريخ', width: '110px', cell: ({ date }) => <span className="k-ltr">{date}</span> },
  { id: 'status', header: 'الحالة / العمر', width: '160px', cell: ({ status }) => status },
  money('amount', 'المبلغ', (row) => row.amount),
]

export function OperationalTable({ kind, from, to }: Period & { kind: OperationalReportName }) {
  const read = useRead({
    queryKey: ['finance', 'operational-report', kind, from, to],
    queryFn: () => finance.operationalReport(kind, { date_from: from, date_to: to }),
    placeholderData: undefined,
  })
  return (
    <>
      <Summary text={read.data && `${read.data.note} · الإجمالي ${formatAmount(read.data.total)}`} />
      <ReportTable
        label="تقرير المستحقات"
        read={read}
        rows={read.data?.rows}
        columns={operationalColumns}
        empty="لا توجد مستحقات في التصفية الحالية"
      />
    </>
  )
}
