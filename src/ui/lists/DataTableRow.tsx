import { type MouseEvent, memo, type ReactNode } from 'react'
import { joinClasses } from '../classes'
import { FOCUSABLE_SELECTOR } from '../dialogs/focusable'
import type { RowId } from '../fields/selection'
import { Sentence } from '../Sentence'
import { TableCheckbox } from './TableCheckbox'
import { ALIGN_CLASSES, type TableColumn } from './tableColumn'

type DataTableRowProps<Row extends { id: RowId }> = {
  row: Row
  columns: readonly TableColumn<Row>[]
  selected: boolean
  active: boolean
  underCursor: boolean
  /** Without it there is no cell for ticking. */
  onToggle?: (id: Row['id']) => void
  onOpen: (row: Row) => void
  rowActions?: (row: Row) => ReactNode
  /** Not read here: cells that show times are drawn again when it changes. */
  timeFormat: string
}

function Row<Row extends { id: RowId }>(props: DataTableRowProps<Row>) {
  const { row, columns, selected, active, underCursor, onToggle, onOpen, rowActions } = props
  function click(event: MouseEvent) {
    // A button in a cell has its own action.
    if (!(event.target as Element).closest(`${FOCUSABLE_SELECTOR}, .act`)) onOpen(row)
  }
  return (
    <tr
      data-id={row.id}
      {...{ 'aria-selected': selected }}
      className={joinClasses(active && 'active', underCursor && 'cursor')}
      onClick={click}
    >
      {onToggle && (
        <td className="pick">
          <TableCheckbox checked={selected} label={`تحديد ${row.id}`} onChange={() => onToggle(row.id)} />
        </td>
      )}
      {columns.map(({ id, align = 'start', cell }) => (
        <td key={id} className={ALIGN_CLASSES[align]}>
          <Sentence text={cell(row)} />
        </td>
      ))}
      {rowActions && <td className="act">{rowActions(row)}</td>}
    </tr>
  )
}

/** Drawn again only when its own inputs change. */
export const DataTableRow = memo(Row) as typeof Row
