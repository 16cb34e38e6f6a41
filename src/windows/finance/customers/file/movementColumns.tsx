import type { AccountHistoryRow, CustomerMovement } from '../../../../api/kestav/customers'
import type { TableColumn } from '../../../../ui/lists/tableColumn'
import { Money } from '../../../../ui/Money'
import { Sentence } from '../../../../ui/Sentence'
import { formatCustomerDate } from '../customerWords'

/** Vouchers, payments and debts are numbered apart from each other. */
export type MovementRow = Omit<CustomerMovement, 'id' | 'kind'> & { id: string; net_balance?: number | null }

export const movementRow = ({ kind, id, ...row }: CustomerMovement | AccountHistoryRow): MovementRow => ({
  ...row,
  id: `${kind} ${id}`,
})

type DocumentLink = { isOpenable: (row: MovementRow) => boolean; onOpen: (row: MovementRow) => void }

export function movementColumns(historical: boolean, { isOpenable, onOpen }: DocumentLink): TableColumn<MovementRow>[] {
  const amount = (id: string, header: string, value: (row: MovementRow) => number): TableColumn<MovementRow> => ({
    id,
    header,
    width: '146px',
    cell: (row) => <Money exact amount={value(row)} />,
  })
  const columns: (TableColumn<MovementRow> | false)[] = [
    {
      id: 'date',
      header: 'التاريخ',
      width: '112px',
      cell: ({ date }) => <bdi className="whitespace-nowrap">{formatCustomerDate(date)}</bdi>,
    },
    {
      id: 'document',
      header: 'الحركة / المستند',
      cell: (row) => (
        <>
          <div className="k-cut">
            {row.description}
            {row.status === 'reversed' && <span className="k-bad"> · معكوس</span>}
          </div>
          <button
            type="button"
            className="k-link max-w-full truncate text-xs disabled:opacity-45"
            disabled={!isOpenable(row)}
            onClick={() => onOpen(row)}
          >
            <bdi>
              <Sentence text={row.document} />
            </bdi>
          </button>
        </>
      ),
    },
    amount('amount', 'المبلغ', (row) => row.amount),
    {
      id: 'cash',
      header: 'حركة النقد',
      width: '146px',
      cell: ({ cash }) => <Money exact amount={cash} none="غير محدد" />,
    },
    amount('debt', 'تغير الدين', (row) => row.debt_change),
    amount('advance', 'تغير المقدم', (row) => row.advance_change),
    historical && {
      id: 'balance',
      header: 'رصيد نهاية اليوم',
      width: '146px',
      cell: ({ net_balance = null }) => <Money exact amount={net_balance && Math.round(net_balance)} />,
    },
  ]
  return columns.filter((column) => column !== false)
}
