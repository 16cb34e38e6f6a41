import type { Supplier } from '../../../api/kestav/suppliers'
import { formatNumber } from '../../../format'
import type { TableColumn } from '../../../ui/lists/tableColumn'
import { balanceWords } from './supplierBalance'

export const supplierColumns = (onOpen: (id: number) => void): TableColumn<Supplier>[] => [
  {
    id: 'supplier',
    header: 'المورد',
    cell: ({ name, address }) => (
      <>
        <div className="k-cut font-medium">{name}</div>
        <div className="sub k-cut">{address || '—'}</div>
      </>
    ),
  },
  {
    id: 'phone',
    header: 'الهاتف',
    width: '128px',
    minTableWidth: 720,
    cell: ({ phone }) => <div className="k-ltr">{phone || '—'}</div>,
  },
  {
    id: 'purchases',
    header: 'إجمالي المشتريات',
    width: '136px',
    cell: ({ total_purchases }) => formatNumber(total_purchases),
  },
  {
    id: 'remaining',
    header: 'الرصيد',
    width: '138px',
    cell: ({ remaining }) => {
      const { word, className } = balanceWords(remaining)
      return (
        <>
          <b className={className}>{formatNumber(Math.abs(remaining))}</b>
          {word && <div className="sub">{word}</div>}
        </>
      )
    },
  },
  {
    id: 'last',
    header: 'آخر تعامل',
    width: '116px',
    minTableWidth: 820,
    cell: ({ last_transaction }) => <span className="when">{last_transaction || '—'}</span>,
  },
  {
    id: 'open',
    header: 'الإجراء',
    width: '72px',
    cell: ({ id }) => (
      <button type="button" className="k-row-act" onClick={() => onOpen(id)}>
        فتح
      </button>
    ),
  },
]
