import { type KeyboardEvent, type ReactNode, type RefObject, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { useTimeFormat } from '../../state/timeFormat'
import { joinClasses } from '../classes'
import { EmptyState } from '../EmptyState'
import { FailedState } from '../FailedState'
import type { RowId, TableSelection } from '../fields/selection'
import { useStable } from '../useStable'
import { DataTableRow } from './DataTableRow'
import { TableCheckbox } from './TableCheckbox'
import { TableSkeleton } from './TableSkeleton'
import { ALIGN_CLASSES, type TableColumn } from './tableColumn'

type DataTableProps<Row extends { id: RowId }> = {
  label: string
  /** Keep the same list between renders, or every row is redrawn. */
  columns: readonly TableColumn<Row>[]
  /** Absent until loaded. */
  rows: readonly Row[] | undefined
  loading: boolean
  fetching: boolean
  /** The rows are those of an earlier request, until the ones asked for come. They can't be ticked: they would go. */
  outdated?: boolean
  error?: string | null
  onRetry: () => void
  emptyTitle: string
  emptyHint?: string
  selection?: TableSelection<Row['id']>
  /** Marked, because its details are open beside the table. */
  activeId?: Row['id'] | null
  onOpen?: (row: Row) => void
  /** What the last cell of a row shows, as a rule an action menu. */
  rowActions?: (row: Row) => ReactNode
  /** Lower rows, for tables whose cells hold one line. */
  compact?: boolean
}

/** The cells at both ends, as the style sheet has them. */
const PICK_WIDTH = '42px'
const ACTIONS_WIDTH = '46px'

/** A page of rows with a keyboard cursor, selection and columns that drop out of a narrow table. */
export function DataTable<Row extends { id: RowId }>(props: DataTableProps<Row>) {
  const { label, columns, loading, fetching, error, onRetry, selection, activeId, rowActions } = props
  // While a page that has failed is asked for again, the rows of the one before would come and go.
  const rows = (props.outdated && error ? undefined : props.rows) ?? []
  const scroll = useRef<HTMLDivElement>(null)
  const visibleColumns = useVisibleColumns(scroll, columns)
  const timeFormat = useTimeFormat()
  const { cursor, moveCursor } = useCursor(scroll, props.rows)
  // Windows pass a new function with each render; the rows keep this one.
  const open = useStable((row: Row) => props.onOpen?.(row))
  const tick = useStable((ids: Row['id'][], on: boolean) => !props.outdated && selection?.setMany(ids, on))
  const toggle = useStable((id: Row['id']) => tick([id], !selection?.selected.has(id)))

  const ticked = selection ? rows.filter((row) => selection.selected.has(row.id)).length : 0
  const allTicked = rows.length > 0 && ticked === rows.length

  function press(event: KeyboardEvent<HTMLElement>) {
    // Keys pressed on a button in the table are that button's; an Enter already dealt with came from a scanner.
    if (event.target !== event.currentTarget || event.defaultPrevented) return
    if (event.ctrlKey || event.altKey || event.metaKey || rows.length === 0) return
    const row = rows[cursor]
    if (event.key === 'ArrowDown' || event.key === 'ArrowUp') moveCursor(event.key === 'ArrowDown' ? 1 : -1)
    else if (event.key === 'Enter' && row) open(row)
    else if (event.key === ' ' && row && selection) toggle(row.id)
    else return
    event.preventDefault()
  }

  const columnCount = visibleColumns.length + (selection ? 1 : 0) + (rowActions ? 1 : 0)
  return (
    <div className="k-panel k-table-panel">
      {fetching && (rows.length > 0 || error) && <span className="running" />}
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the table is scrolled and walked through by keyboard */}
      <section ref={scroll} className="scroll" tabIndex={0} aria-label={label} aria-busy={fetching} onKeyDown={press}>
        <table
          className={joinClasses('k-table', props.compact && 'compact')}
          style={{ minWidth: leastWidth(visibleColumns, [!!selection && PICK_WIDTH, !!rowActions && ACTIONS_WIDTH]) }}
        >
          <thead>
            <tr>
              {selection && (
                <th className="pick">
                  <TableCheckbox
                    label="تحديد كل الصفحة"
                    checked={allTicked}
                    indeterminate={ticked > 0 && !allTicked}
                    onChange={(on) =>
                      tick(
                        rows.map((row) => row.id),
                        on,
                      )
                    }
                  />
                </th>
              )}
              {visibleColumns.map(({ id, header, width, align = 'start' }) => (
                <th key={id} style={{ width }} className={ALIGN_CLASSES[align]}>
                  {header}
                </th>
              ))}
              {rowActions && (
                <th className="act">
                  <span className="k-sr">إجراءات</span>
                </th>
              )}
            </tr>
          </thead>
          <tbody>
            {rows.map((row, index) => (
              <DataTableRow
                key={row.id}
                row={row}
                columns={visibleColumns}
                selected={selection?.selected.has(row.id) ?? false}
                active={row.id === activeId}
                underCursor={index === cursor}
                onToggle={selection && toggle}
                onOpen={open}
                rowActions={rowActions}
                timeFormat={timeFormat}
              />
            ))}
            {loading && rows.length === 0 && <TableSkeleton columns={columnCount} />}
          </tbody>
        </table>
        {!loading && rows.length === 0 && error && <FailedState message={error} onRetry={onRetry} />}
        {!loading && !error && props.rows?.length === 0 && (
          <EmptyState title={props.emptyTitle} hint={props.emptyHint} />
        )}
      </section>
    </div>
  )
}

/** Before the first measurement. */
const USUAL_WIDTH = 1200

function useVisibleColumns<Row>(scroll: RefObject<HTMLElement | null>, columns: readonly TableColumn<Row>[]) {
  const [width, setWidth] = useState(USUAL_WIDTH)
  useLayoutEffect(() => {
    const size = new ResizeObserver(([entry]) => {
      // A hidden window's table has no width; it keeps the columns that it will need when it shows.
      if (entry && entry.contentRect.width > 0) setWidth(entry.contentRect.width)
    })
    if (scroll.current) size.observe(scroll.current)
    return () => size.disconnect()
  }, [scroll])
  // The widest limit reached, not the width itself: dragging the window's edge redraws no row in between.
  const reached = Math.max(
    0,
    ...columns.map(({ minTableWidth = 0 }) => minTableWidth).filter((limit) => limit <= width),
  )
  return useMemo(() => columns.filter(({ minTableWidth = 0 }) => minTableWidth <= reached), [columns, reached])
}

/** The row that the arrow keys are on; a new list of rows starts without one. */
function useCursor(scroll: RefObject<HTMLElement | null>, rows: readonly unknown[] | undefined) {
  const [cursor, setCursor] = useState({ index: -1, rows })
  const index = cursor.rows === rows ? cursor.index : -1
  function moveCursor(step: 1 | -1) {
    const next = Math.min(Math.max(index + step, 0), (rows?.length ?? 0) - 1)
    setCursor({ index: next, rows })
    scroll.current?.querySelectorAll('tbody > tr')[next]?.scrollIntoView({ block: 'nearest' })
  }
  return { cursor: index, moveCursor }
}

/** Below this the table scrolls sideways, so that no column is squeezed to nothing. */
function leastWidth(columns: readonly TableColumn<never>[], edges: readonly (string | false)[]) {
  const widths = columns.map(({ width = 'var(--column-least)' }) => width)
  const shares = widths.filter((width) => width.endsWith('%')).map(Number.parseFloat)
  const lengths = [...widths.filter((width) => !width.endsWith('%')), ...edges].filter(Boolean)
  // A column with a share of the width may lose a tenth of it first.
  const rest = 1 - (0.9 * shares.reduce((sum, share) => sum + share, 0)) / 100
  return `calc((${['0px', ...lengths].join(' + ')}) / ${rest.toFixed(3)})`
}
