import { useState } from 'react'
import { useDebouncedValue } from '../useDebouncedValue'
import { useStable } from '../useStable'

type Texts = Record<string, string>

type ListView<Tab extends string, Filters extends Texts> = {
  tab: Tab
  filters: Filters
  page: number
  pageSize: number
}

type Start<Tab extends string, Filters extends Texts> = {
  tab: Tab
  /** Every filter empty. */
  filters: Filters
  searchDelayMs?: number
  /** Another part of the list shows: what was ticked on the last one is let go. */
  onMove?: () => void
}

/**
 * What a list shows: tab, search, filters and page. Whatever narrows it leads back to the first page. The parts for the
 * widgets are spread into them: `<SearchField {...view.searchField} />`.
 */
export function useListView<Tab extends string, Filters extends Texts>(start: Start<Tab, Filters>) {
  const [shown, setShown] = useState<ListView<Tab, Filters>>({ ...start, page: 1, pageSize: 25 })
  const [draft, setDraft] = useState(start.filters)
  const [text, setText] = useState('')
  const settled = useDebouncedValue(text, start.searchDelayMs)

  const onPage = useStable((page: number) => {
    setShown((now) => ({ ...now, page }))
    start.onMove?.()
  })
  function narrow(change: Partial<ListView<Tab, Filters>>) {
    setShown((now) => ({ ...now, ...change, page: 1 }))
    start.onMove?.()
  }
  function applyFilters(filters: Filters) {
    setDraft(filters)
    narrow({ filters })
  }
  const { tab, filters, page, pageSize } = shown
  return {
    tab,
    filters,
    page,
    pageSize,
    text,
    applyFilters,
    narrow,
    /** As the server is asked with it. */
    search: settled.trim(),
    isNarrowed: settled !== '' || Object.values(filters).some(Boolean),
    /** To a place that somebody asked for, without leading back to the first page. */
    goTo(place: Partial<Pick<ListView<Tab, Filters>, 'tab' | 'page'>>) {
      setShown((now) => ({ ...now, ...place }))
    },
    searchField: {
      value: text,
      onChange(typed: string) {
        setText(typed)
        narrow({})
      },
    },
    tabStrip: { value: tab, onChange: (next: Tab) => narrow({ tab: next }) },
    filterPopover: {
      activeCount: Object.values(filters).filter(Boolean).length,
      onApply: () => applyFilters(draft),
      onClear: () => applyFilters(start.filters),
    },
    filterField: (name: keyof Filters) => ({
      value: draft[name],
      onChange: (value: string) => setDraft((now) => ({ ...now, [name]: value })),
    }),
    paging: { page, pageSize, onPage, onPageSize: (size: number) => narrow({ pageSize: size }) },
  }
}
