import { Plus } from 'lucide-react'
import { useLayoutEffect, useRef } from 'react'
import type { CatalogEntry } from '../../../api/kestav/catalog'
import { formatNumber } from '../../../format'
import { EmptyState } from '../../../ui/EmptyState'
import { SearchField } from '../../../ui/fields/SearchField'
import { useRead } from '../../../ui/lists/useRead'
import { ReadState } from '../ReadState'
import { catalogEntriesQuery } from './queries'

type CatalogEntriesListProps = {
  enabled: boolean
  search: string
  onSearch: (search: string) => void
  /** The entry from which the user comes back. */
  leftId?: number
  onOpen: (id: number) => void
  onCreate: () => void
}

export function CatalogEntriesList(props: CatalogEntriesListProps) {
  const { enabled, search, onSearch, leftId, onOpen, onCreate } = props
  const read = useRead({ ...catalogEntriesQuery(search), enabled })
  const { data, isFetching } = read
  const left = useRef<HTMLButtonElement>(null)
  // He goes on with the next one.
  useLayoutEffect(() => left.current?.focus(), [])
  return (
    <>
      <div className="k-toolbar">
        <SearchField
          label="بحث في الكتالوج"
          placeholder="اسم، علامة، موديل أو باركود"
          value={search}
          onChange={onSearch}
          busy={isFetching && search !== ''}
        />
        <button type="button" className="k-btn primary" onClick={onCreate}>
          <Plus className="i" />
          موديل جديد
        </button>
      </div>
      <div className="k-panel min-h-0 flex-1 overflow-auto" aria-busy={isFetching}>
        <div className="px-4">
          <ReadState read={read} />
        </div>
        {data?.rows.length === 0 && <EmptyState title="لا موديلات بعد" />}
        <ul aria-label="الموديلات">
          {data?.rows.map((entry) => (
            <li key={entry.id} className="border-line border-b last:border-b-0">
              <button
                ref={entry.id === leftId ? left : undefined}
                type="button"
                className="flex w-full items-center gap-4 px-4 py-2 text-start hover:bg-raised"
                onClick={() => onOpen(entry.id)}
              >
                <span className="k-grow">
                  <b className="block">{entry.canonical_name}</b>
                  <small className="k-ltr text-ink-faint text-xs">
                    {[entry.brand, entry.model_number].filter(Boolean).join(' · ')}
                  </small>
                </span>
                <span className="k-soft">{stateOf(entry)}</span>
              </button>
            </li>
          ))}
        </ul>
      </div>
      {data && data.total > data.rows.length && (
        <p className="k-faint text-xs">
          يُعرض أحدث {formatNumber(data.rows.length)} من {formatNumber(data.total)} — ابحث لتضييق النتائج.
        </p>
      )}
    </>
  )
}

function stateOf({ listing, verification_status }: CatalogEntry): string {
  const words: Partial<Record<string, string>> = { needs_review: 'يحتاج مراجعة', verified: 'موثّق' }
  const state = listing?.is_published ? 'منشور' : (words[verification_status] ?? verification_status)
  return listing?.inventory_product_id ? `${state} · في المخزون` : state
}
