import type { ReactNode } from 'react'

export const ALIGN_CLASSES = { start: '', center: 'mid', end: 'end' }

export type TableColumn<Row> = {
  id: string
  header: ReactNode
  /** As in CSS; the columns without one share what is left. */
  width?: string
  align?: keyof typeof ALIGN_CLASSES
  /** The column shows only while the table is at least this wide, in pixels. */
  minTableWidth?: number
  cell: (row: Row) => ReactNode
}
