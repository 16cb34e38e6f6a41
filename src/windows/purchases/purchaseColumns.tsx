import type { PurchaseRow } from '../../api/kestav/purchases'
import { formatDateTime, formatNumber } from '../../format'
import { joinClasses } from '../../ui/classes'
import type { TableColumn } from '../../ui/lists/tableColumn'
import { Money } from '../../ui/Money'
import { Sentence } from '../../ui/Sentence'
import { StatusPill } from '../../ui/StatusPill'
import { PurchaseStatusChips } from './purchaseWords'

export const purchaseColumns: TableColumn<PurchaseRow>[] = [
  { id: 'number', header: 'رقم طلب الشراء', width: '124px', cell: ({ invoice_no }) => <b>{invoice_no}</b> },
  {
    id: 'supplier',
    header: 'المورد',
    cell: ({ supplier }) => (
      <span className="two text-ink text-sm" title={supplier ?? undefined}>
        {supplier || '—'}
      </span>
    ),
  },
  {
    id: 'date',
    header: 'التاريخ',
    width: '132px',
    cell: ({ date }) => <span className="when">{formatDateTime(date)}</span>,
  },
  {
    id: 'items',
    header: 'عدد الأصناف',
    width: '96px',
    minTableWidth: 720,
    cell: ({ item_count }) => formatNumber(item_count),
  },
  { id: 'total', header: 'المبلغ الإجمالي', width: '150px', cell: ({ grand_total }) => <Money amount={grand_total} /> },
  {
    id: 'remaining',
    header: 'المتبقي',
    width: '150px',
    minTableWidth: 1050,
    cell: ({ remaining_total }) => (
      <span className={joinClasses(remaining_total > 0 ? 'k-warn' : 'k-faint')}>
        <Money amount={remaining_total} />
      </span>
    ),
  },
  {
    id: 'status',
    header: 'الحالة',
    width: '130px',
    align: 'center',
    cell: ({ tab }) => <StatusPill {...PurchaseStatusChips[tab]} />,
  },
  {
    id: 'notes',
    header: 'الملاحظات',
    minTableWidth: 1150,
    cell: ({ notes, first_product }) => (
      <div className="k-cut k-soft">
        <Sentence text={notes || first_product || '—'} />
      </div>
    ),
  },
]
