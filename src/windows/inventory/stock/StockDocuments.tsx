import type { ComponentProps } from 'react'
import type { StockTransfer, StockWriteoff, WarehouseMovement } from '../../../api/kestav/stockOperations'
import { formatDateTime, formatNumber } from '../../../format'
import { ListTable } from '../../../ui/lists/ListTable'
import type { TableColumn } from '../../../ui/lists/tableColumn'
import { Money } from '../../../ui/Money'
import { StatusPill } from '../../../ui/StatusPill'
import { formatChange } from '../audit/auditWords'
import type { StockDocumentTarget } from '../targets'
import { useStockTransfers, useStockWriteoffs, useWarehouseMovements } from './queries'
import { STOCK_DOCUMENT_STATES } from './stockWords'

type DocumentListProps = {
  place: Parameters<typeof useStockTransfers>[0]
  active: boolean
  paging: ComponentProps<typeof ListTable>['paging']
  /** The one whose details show. */
  openId: number | undefined
  onOpen: (target: StockDocumentTarget) => void
}

const number = (value: string) => (
  <b className="font-medium">
    <bdi dir="ltr">{value}</bdi>
  </b>
)
const status = (value: keyof typeof STOCK_DOCUMENT_STATES) => <StatusPill {...STOCK_DOCUMENT_STATES[value]} />

const TRANSFER_COLUMNS: TableColumn<StockTransfer>[] = [
  { id: 'number', header: 'السند', width: '130px', cell: (row) => number(row.number) },
  { id: 'from', header: 'المصدر', cell: ({ from_name }) => from_name },
  { id: 'to', header: 'الوجهة', cell: ({ to_name }) => to_name },
  { id: 'quantity', header: 'القطع', width: '90px', align: 'center', cell: (row) => formatNumber(row.quantity) },
  { id: 'status', header: 'الحالة', width: '120px', align: 'center', cell: (row) => status(row.status) },
]

type TransferListProps = DocumentListProps & {
  /** Empty: all. */
  status: string
}

export const TransferList = ({ place, active, status, paging, openId, onOpen }: TransferListProps) => (
  <ListTable
    label="سجل تحويلات المخزون"
    columns={TRANSFER_COLUMNS}
    list={useStockTransfers(place, status, active)}
    paging={paging}
    noun="سجل"
    emptyTitle="لا توجد تحويلات بهذا البحث"
    activeId={openId}
    onOpen={({ ledger_kind, id }) => onOpen({ kind: ledger_kind, document: 'transfers', id })}
  />
)

const WRITEOFF_COLUMNS: TableColumn<StockWriteoff>[] = [
  {
    id: 'number',
    header: 'السند / التاريخ',
    width: '150px',
    cell: (row) => (
      <>
        {number(row.number)}
        <div className="sub">
          <bdi dir="ltr">{row.business_date}</bdi>
        </div>
      </>
    ),
  },
  {
    id: 'item',
    header: 'الصنف / الخيار',
    cell: ({ product_name, variant_name }) => (
      <>
        {product_name}
        {variant_name && <div className="sub">{variant_name}</div>}
      </>
    ),
  },
  { id: 'quantity', header: 'القطع', width: '90px', align: 'center', cell: (row) => formatNumber(row.quantity) },
  { id: 'cost', header: 'الكلفة', width: '146px', cell: ({ cost }) => <Money amount={cost} exact /> },
  { id: 'status', header: 'الحالة', width: '120px', align: 'center', cell: (row) => status(row.status) },
]
const COLUMNS_WITHOUT_COST = WRITEOFF_COLUMNS.filter(({ id }) => id !== 'cost')

type WriteoffListProps = DocumentListProps & { showCost: boolean }

export const WriteoffList = ({ place, active, showCost, paging, openId, onOpen }: WriteoffListProps) => (
  <ListTable
    label="سجل تلفيات المخزون"
    columns={showCost ? WRITEOFF_COLUMNS : COLUMNS_WITHOUT_COST}
    list={useStockWriteoffs(place, active)}
    paging={paging}
    noun="سجل"
    emptyTitle="لا توجد سندات تلف"
    activeId={openId}
    onOpen={({ ledger_kind, id }) => onOpen({ kind: ledger_kind, document: 'writeoffs', id })}
  />
)

const balance = (value: number | null) => (value === null ? '—' : formatNumber(value))
const MOVEMENT_COLUMNS: TableColumn<WarehouseMovement>[] = [
  { id: 'item', header: 'الصنف', cell: ({ product_name }) => product_name },
  {
    id: 'change',
    header: 'التغير',
    width: '90px',
    align: 'center',
    cell: ({ quantity }) => (
      <b className={quantity < 0 ? 'k-bad' : 'k-good'}>
        <bdi dir="ltr">{formatChange(quantity)}</bdi>
      </b>
    ),
  },
  { id: 'before', header: 'قبل', width: '80px', align: 'center', cell: ({ before }) => balance(before) },
  { id: 'after', header: 'بعد', width: '80px', align: 'center', cell: ({ after }) => balance(after) },
  { id: 'note', header: 'السبب', cell: ({ note }) => note },
  {
    id: 'at',
    header: 'التاريخ',
    width: '150px',
    cell: ({ created_at }) => <div className="when">{formatDateTime(created_at)}</div>,
  },
]

type MovementListProps = DocumentListProps & {
  /** Null: all. */
  productId: number | null
}

/** What came into a warehouse and left it. */
export const MovementList = ({ place, active, productId, paging, onOpen }: MovementListProps) => (
  <ListTable
    label="حركة مخازن الجملة"
    columns={MOVEMENT_COLUMNS}
    list={useWarehouseMovements(place, productId, active)}
    paging={paging}
    noun="سجل"
    emptyTitle="لا توجد حركات بهذا الموقع"
    onOpen={({ document, document_id }) => {
      if (document && document_id) onOpen({ kind: 'warehouse', document, id: document_id })
    }}
  />
)
