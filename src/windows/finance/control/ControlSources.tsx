import type { UseQueryResult } from '@tanstack/react-query'
import { BookOpen, ChartLine, Scale, Wallet } from 'lucide-react'
import type { ControlPosition, ControlRow } from '../../../api/kestav/financialControl'
import { formatNumber } from '../../../format'
import { WindowStore } from '../../../state/windows'
import { formatAmount } from '../../../ui/formatMoney'
import { DataTable } from '../../../ui/lists/DataTable'
import type { TableColumn } from '../../../ui/lists/tableColumn'
import { Money } from '../../../ui/Money'
import { Sentence } from '../../../ui/Sentence'
import { StatCard } from '../../../ui/StatCard'
import { failureMessage } from '../../../ui/writes/failures'

type Row = ControlRow & { id: string }

const money = (id: string, header: string, amount: (row: Row) => number | null): TableColumn<Row> => ({
  id,
  header,
  width: '160px',
  cell: (row) => <Money exact amount={amount(row)} none="غير مربوط" />,
})

const columns: TableColumn<Row>[] = [
  { id: 'name', header: 'المصدر / فتح العملية', cell: ({ name }) => name },
  { id: 'type', header: 'النوع', width: '90px', cell: ({ type }) => (type === 'asset' ? 'أصل' : 'التزام') },
  money('target', 'المصدر المسجل', (row) => row.target),
  money('current', 'القيود', (row) => row.current),
  money('difference', 'الفرق', (row) => row.difference),
]

export type ControlLinks = { onAccount: (id: number) => void; onLoans: () => void }

/** Shows where the figure of a source comes from. */
function openControlSource({ key, treasury_account_id }: ControlRow, { onAccount, onLoans }: ControlLinks) {
  const { open } = WindowStore.getState()
  if (treasury_account_id) onAccount(treasury_account_id)
  else if (key.includes('loan') || key === 'employee_advance') onLoans()
  else if (key === 'inventory') open('products')
  else if (key === 'receivable' || key === 'customer_advance') open('customers')
  else if (key === 'payable' || key === 'supplier_advance') open('suppliers')
}

/** What the company has and owes, from its records and beside it from its journal. */
export function ControlSources({ position, ...links }: ControlLinks & { position: UseQueryResult<ControlPosition> }) {
  const { data } = position
  const { registered, ledger, coverage_issues = [] } = data ?? {}
  const tile = { unit: 'د.ع', loading: !data }
  return (
    <>
      <div className="k-four k-stats">
        <StatCard
          {...tile}
          label="صافي الأصول من المصادر المسجلة"
          value={formatNumber(registered?.net_assets ?? 0)}
          icon={Wallet}
          tone="azure"
        />
        <StatCard
          {...tile}
          label="صافي الأصول من القيود"
          value={formatNumber(ledger?.net_assets ?? 0)}
          icon={BookOpen}
          tone="violet"
        />
        <StatCard
          {...tile}
          label="فرق المركز المسجل"
          value={formatNumber((registered?.net_assets ?? 0) - (ledger?.net_assets ?? 0))}
          icon={Scale}
          tone="warning"
        />
        <StatCard
          {...tile}
          label="الربح المحاسبي المتراكم"
          value={formatNumber(ledger?.profit ?? 0)}
          icon={ChartLine}
          tone={(ledger?.profit ?? 0) < 0 ? 'danger' : 'success'}
        />
      </div>
      {coverage_issues.length > 0 && (
        <details className="k-note block flex-none" data-tone="warning">
          <summary className="cursor-pointer">تحتاج مراجعة: {coverage_issues.length} مصدر أو رصيد</summary>
          {coverage_issues.map(({ key, message, amount }) => (
            <p key={key}>
              <Sentence text={`${message} · ${formatAmount(amount)}`} />
            </p>
          ))}
        </details>
      )}
      <p className="k-soft text-xs">
        الأرقام المسجلة حالية. المعاينة المعدودة تتطلب إدخال النقد وكشف كل حساب؛ لا يُفترض أن الرصيد المسجل هو المبلغ
        الفعلي.
      </p>
      <DataTable
        label="مصادر المركز المالي"
        columns={columns}
        rows={data?.rows.map((row) => ({ ...row, id: row.key }))}
        loading={position.isLoading}
        fetching={position.isFetching}
        error={position.error && failureMessage(position.error)}
        onRetry={() => void position.refetch()}
        emptyTitle="لا توجد مصادر مالية"
        onOpen={(row) => openControlSource(row, links)}
        compact
      />
    </>
  )
}
