import type { CustomerRecord } from '../../../api/kestav/customers'
import type { TableColumn } from '../../../ui/lists/tableColumn'
import { Money } from '../../../ui/Money'

export const customerColumns: readonly TableColumn<CustomerRecord>[] = [
  {
    id: 'customer',
    header: 'العميل',
    cell: ({ name, city }) => (
      <>
        <div className="k-cut font-medium" title={name}>
          {name}
        </div>
        <div className="sub k-cut">{city || '—'}</div>
      </>
    ),
  },
  { id: 'phone', header: 'الهاتف', width: '136px', cell: ({ phone }) => <div className="k-ltr">{phone || '—'}</div> },
  { id: 'debt', header: 'الدين الحالي', width: '144px', cell: ({ debt }) => <Money exact amount={debt} /> },
  {
    id: 'overdue',
    header: 'الأقساط المتأخرة',
    width: '144px',
    cell: ({ overdue }) => (
      <span className={overdue > 0 ? 'k-warn' : undefined}>
        <Money exact amount={overdue} />
      </span>
    ),
  },
  {
    id: 'address',
    header: 'العنوان',
    width: '26%',
    minTableWidth: 1050,
    cell: ({ address }) => <div className="k-cut k-soft">{address || '—'}</div>,
  },
]
