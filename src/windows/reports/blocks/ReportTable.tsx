import { useMemo } from 'react'
import type { ReportPagination } from '../../../api/kestav/reports'
import { DataTable } from '../../../ui/lists/DataTable'
import { Pager } from '../../../ui/lists/Pager'
import type { TableColumn } from '../../../ui/lists/tableColumn'
import { isLong } from './SummaryCards'

export type ReportColumn<Row> = TableColumn<Row>

type ReportTableProps<Row extends object> = {
  label: string
  /** Keep the same list between renders, or every row is redrawn. */
  columns: readonly ReportColumn<Row>[]
  rows: readonly Row[]
  rowKey: (row: Row) => string | number | null | undefined
  pagination?: ReportPagination
  onPage?: (page: number, pageSize: number) => void
}

/** The rows of a report, with the way to its other pages where it has any. */
export function ReportTable<Row extends object>({
  label,
  columns,
  rows,
  rowKey,
  pagination,
  onPage,
}: ReportTableProps<Row>) {
  // A report may name the same customer or product twice, so the place in the list belongs to a row's name.
  // biome-ignore lint/correctness/useExhaustiveDependencies: what names a row doesn't change with a render
  const keyed = useMemo(() => rows.map((row, index) => ({ id: `${rowKey(row) ?? ''}-${index}`, row })), [rows])
  const cells = useMemo(
    () => columns.map(({ cell, ...column }) => ({ ...column, cell: ({ row }: { row: Row }) => cell(row) })),
    [columns],
  )
  const billions = rows.some((row) => Object.values(row).some((value) => typeof value === 'number' && isLong(value)))
  return (
    <div className={billions ? 'report-table long' : 'report-table'}>
      <DataTable
        label={label}
        columns={cells}
        rows={keyed}
        loading={false}
        fetching={false}
        onRetry={() => {}}
        emptyTitle="لا توجد بيانات لهذه الفلاتر"
        compact
      />
      {pagination && onPage && pagination.total > 0 && (
        <Pager
          page={pagination.page}
          totalPages={pagination.total_pages}
          total={pagination.total}
          pageSize={pagination.page_size}
          noun="سجل"
          onPage={(page) => onPage(page, pagination.page_size)}
          onPageSize={(size) => onPage(1, size)}
        />
      )}
    </div>
  )
}
