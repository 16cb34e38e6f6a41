import { type ControlSnapshotSummary, financialControl } from '../../../api/kestav/financialControl'
import { formatDateTime, formatNumber } from '../../../format'
import { ListTable } from '../../../ui/lists/ListTable'
import type { TableColumn } from '../../../ui/lists/tableColumn'
import { useListView } from '../../../ui/lists/useListView'
import { pageCount } from '../../../ui/lists/usePageInRange'
import { useRead } from '../../../ui/lists/useRead'
import { Money } from '../../../ui/Money'
import { snapshotNumber } from './snapshotNumber'

const columns: TableColumn<ControlSnapshotSummary>[] = [
  {
    id: 'number',
    header: 'الرقم',
    width: '90px',
    cell: (snapshot) => <b>{snapshotNumber(snapshot)}</b>,
  },
  { id: 'name', header: 'المعاينة', cell: ({ name }) => name },
  { id: 'time', header: 'الوقت', width: '180px', cell: ({ created_at }) => formatDateTime(created_at) },
  {
    id: 'net',
    header: 'صافي الأصول بعد قياس السيولة',
    width: '220px',
    cell: ({ net_assets }) => <Money exact amount={net_assets} />,
  },
  {
    id: 'issues',
    header: 'ملاحظات القياس',
    width: '130px',
    cell: ({ coverage_issues_count }) => formatNumber(coverage_issues_count),
  },
]

type SnapshotListProps = { online: boolean; activeId: number | null; onOpen: (id: number) => void }

export function SnapshotList({ online, activeId, onOpen }: SnapshotListProps) {
  const { paging } = useListView({ tab: 'all', filters: {} })
  const { page, pageSize } = paging
  const list = useRead({
    queryKey: ['finance', 'control', 'snapshots', page, pageSize],
    queryFn: () => financialControl.list(page, pageSize),
    enabled: online,
    select: (reply) => ({ ...reply, rows: reply.items, total_pages: pageCount(reply.total, reply.page_size) }),
  })
  return (
    <ListTable
      label="سجل معاينات المركز المالي"
      columns={columns}
      list={list}
      paging={paging}
      noun="معاينة"
      emptyTitle="لا توجد معاينات معدودة"
      activeId={activeId}
      onOpen={({ id }) => onOpen(id)}
      compact
    />
  )
}
