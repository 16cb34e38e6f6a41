import type { ReactNode } from 'react'
import { usePageInRange } from '../../ui/lists/usePageInRange'

type PageTurnerProps = {
  page: number
  /** Of the reply to the current request; undefined until it comes. */
  totalPages: number | undefined
  onPage: (page: number) => void
  busy?: boolean
  children: ReactNode
}

/** The way through a short list in a dialog. */
export function PageTurner({ page, totalPages, onPage, busy = false, children }: PageTurnerProps) {
  usePageInRange(page, totalPages, onPage)
  return (
    <nav className="col-span-full flex items-center justify-center gap-3" aria-label="الصفحات">
      <button type="button" className="k-btn" disabled={page <= 1 || busy} onClick={() => onPage(page - 1)}>
        السابق
      </button>
      <span className="text-ink-soft">{children}</span>
      <button
        type="button"
        className="k-btn"
        disabled={page >= (totalPages ?? 1) || busy}
        onClick={() => onPage(page + 1)}
      >
        التالي
      </button>
    </nav>
  )
}
