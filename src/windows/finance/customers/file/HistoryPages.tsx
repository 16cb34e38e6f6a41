import type { UseQueryResult } from '@tanstack/react-query'
import type { ReactNode } from 'react'
import { pageCount, usePageInRange } from '../../../../ui/lists/usePageInRange'
import { DrawerRead } from '../../DrawerRead'

const PAGE_SIZE = 25

type HistoryPagesProps<Row> = {
  read: UseQueryResult<{ items: Row[]; total: number }>
  page: number
  onPage: (page: number) => void
  emptyText: string
  /** Above the records. */
  before?: ReactNode
  children: (rows: Row[]) => ReactNode
}

/** A page of a customer's records, and the way to the others. */
export function HistoryPages<Row>({ read, page, onPage, emptyText, before, children }: HistoryPagesProps<Row>) {
  const { data, isPlaceholderData } = read
  const pages = pageCount(data?.total ?? 0, PAGE_SIZE)
  usePageInRange(page, data && !isPlaceholderData ? pages : undefined, onPage)
  if (!data) return <DrawerRead read={read} loading="جارٍ تحميل السجل…" />
  return (
    <div className="grid gap-2 pt-3" aria-busy={read.isFetching}>
      {before}
      {data.total === 0 ? <p className="k-faint py-4 text-center">{emptyText}</p> : children(data.items)}
      {data.total > PAGE_SIZE && (
        <nav className="flex items-center justify-center gap-3" aria-label="صفحات السجل">
          <button type="button" className="k-btn sm" disabled={page === 1} onClick={() => onPage(page - 1)}>
            السابق
          </button>
          <span className="k-ltr k-soft">
            {page} / {pages}
          </span>
          <button type="button" className="k-btn sm" disabled={page >= pages} onClick={() => onPage(page + 1)}>
            التالي
          </button>
        </nav>
      )}
    </div>
  )
}
