import { useMemo, useState } from 'react'
import type { ManifestRow } from '../../../api/kestav/shipping'
import type { MANIFEST_FILTER_TABS } from '../shippingWords'
import type { OpenManifest } from './useManifest'

type Filter = (typeof MANIFEST_FILTER_TABS)[number]['id']

const NO_ROWS: ManifestRow[] = []

/** Which rows are shown, where the cursor stands, and which ones are ticked. */
export function useManifestRows({ manifest, classOf }: OpenManifest) {
  const [filter, setFilter] = useState<Filter>('all')
  const [cursorPlace, setCursor] = useState(0)
  const [marks, setMarks] = useState<ReadonlySet<number>>(new Set())

  const rows = manifest?.rows ?? NO_ROWS
  const counts: Record<Filter, number> = { all: rows.length, unclassified: 0, واصل: 0, راجع: 0, مؤجل: 0, مشكلة: 0 }
  for (const row of rows) counts[classOf(row) || 'unclassified'] += 1
  const shown = filter === 'all' ? rows : rows.filter((row) => (classOf(row) || 'unclassified') === filter)
  const cursor = Math.min(cursorPlace, shown.length - 1)
  const current = shown[cursor]
  const marked = useMemo(() => new Set(rows.flatMap((row) => (marks.has(row.id) ? [row.id] : []))), [rows, marks])

  // When rows come or go, the cursor stays on its order: the next key must not classify another one.
  const [seen, setSeen] = useState({ rows, orderId: current?.id })
  if (seen.rows !== rows || seen.orderId !== current?.id) {
    setSeen({ rows, orderId: seen.rows === rows ? current?.id : seen.orderId })
    const place = shown.findIndex((row) => row.id === seen.orderId)
    if (seen.rows !== rows && place >= 0) setCursor(place)
  }

  return {
    all: rows,
    shown,
    counts,
    filter,
    choose(next: Filter) {
      setFilter(next)
      setCursor(0)
    },
    cursor,
    current,
    moveTo: (orderId: number) => setCursor(shown.findIndex((row) => row.id === orderId)),
    step: (by: number) => setCursor(Math.min(Math.max(cursor + by, 0), shown.length - 1)),
    marked,
    mark(orderId: number) {
      const next = new Set(marked)
      if (!next.delete(orderId)) next.add(orderId)
      setMarks(next)
    },
    markAll: (on: boolean) => setMarks(new Set(on ? shown.map((row) => row.id) : [])),
  }
}
export type ManifestRows = ReturnType<typeof useManifestRows>
