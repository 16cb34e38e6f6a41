import { ChevronLeft, ChevronRight } from 'lucide-react'
import { formatNumber } from '../../format'
import { KEEP_CLEAR, NO_DRAFT } from '../../marks'
import { joinClasses } from '../classes'
import { pageList } from './pageList'

const PAGE_SIZES = [10, 25, 50, 100]

type PagerProps = {
  page: number
  totalPages: number
  total: number
  pageSize: number
  /** What the rows are, after their number: "طلب". */
  noun: string
  onPage: (page: number) => void
  /** Without it the page size is fixed and its choice is not shown. */
  onPageSize?: (pageSize: number) => void
  className?: string
}

export function Pager({ page, totalPages, total, pageSize, noun, onPage, onPageSize, className }: PagerProps) {
  const from = total === 0 ? 0 : (page - 1) * pageSize + 1
  const to = Math.min(page * pageSize, total)
  return (
    <div className={joinClasses('k-pager', className)} {...NO_DRAFT} {...KEEP_CLEAR}>
      {onPageSize && (
        <select
          className="k-select"
          aria-label="عدد الصفوف"
          value={pageSize}
          onChange={(event) => onPageSize(Number(event.target.value))}
        >
          {PAGE_SIZES.map((size) => (
            <option key={size}>{size}</option>
          ))}
        </select>
      )}
      <span>
        عرض {formatNumber(from)}–{formatNumber(to)} من {formatNumber(total)} {noun}
      </span>
      <nav aria-label="الصفحات">
        <button type="button" aria-label="الصفحة السابقة" disabled={page <= 1} onClick={() => onPage(page - 1)}>
          <ChevronRight className="i s" />
        </button>
        {pageList(page, totalPages).map((entry, index) =>
          entry === 'gap' ? (
            // biome-ignore lint/suspicious/noArrayIndexKey: a gap is told apart by its place only
            <span key={`gap${index}`}>…</span>
          ) : (
            <button
              key={entry}
              type="button"
              aria-current={entry === page ? 'page' : undefined}
              onClick={() => onPage(entry)}
            >
              {entry}
            </button>
          ),
        )}
        <button
          type="button"
          aria-label="الصفحة التالية"
          disabled={page >= totalPages}
          onClick={() => onPage(page + 1)}
        >
          <ChevronLeft className="i s" />
        </button>
      </nav>
    </div>
  )
}
