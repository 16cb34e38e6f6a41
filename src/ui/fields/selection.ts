import { useCallback, useMemo, useState } from 'react'
import { useScopeChange } from '../../state/session'

export type RowId = number | string

/** The ticked rows of a table. They stay ticked when another page shows. */
export type TableSelection<Id extends RowId = RowId> = {
  selected: ReadonlySet<Id>
  /** The first one ticked stands first. */
  ids: Id[]
  toggle: (id: Id) => void
  setMany: (ids: readonly Id[], on: boolean) => void
  clear: () => void
}

/** The record keeps its identity while the selection is the same, so that rows aren't redrawn. */
export function useSelection<Id extends RowId = RowId>(): TableSelection<Id> {
  const [selected, setSelected] = useState<ReadonlySet<Id>>(new Set<Id>())
  const toggle = useCallback(
    (id: Id) => setSelected((now) => (now.has(id) ? without(now, [id]) : new Set([...now, id]))),
    [],
  )
  const setMany = useCallback(
    (ids: readonly Id[], on: boolean) => setSelected((now) => (on ? new Set([...now, ...ids]) : without(now, ids))),
    [],
  )
  const clear = useCallback(() => setSelected((now) => (now.size === 0 ? now : new Set<Id>())), [])
  useScopeChange(clear)
  return useMemo(() => ({ selected, ids: [...selected], toggle, setMany, clear }), [selected, toggle, setMany, clear])
}

function without<Id>(ids: ReadonlySet<Id>, removed: readonly Id[]): ReadonlySet<Id> {
  const rest = new Set(ids)
  for (const id of removed) rest.delete(id)
  return rest
}
