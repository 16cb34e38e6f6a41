import type { ExpenseRecord } from '../../../api/kestav/expenses'
import { formatClock } from '../../../format'
import type { TableColumn } from '../../../ui/lists/tableColumn'
import { Money } from '../../../ui/Money'
import { Sentence } from '../../../ui/Sentence'
import { StatusPill } from '../../../ui/StatusPill'
import { CategoryIcon } from './CategoryIcon'
import { ExpenseStates } from './expenseWords'

export const expenseColumns: readonly TableColumn<ExpenseRecord>[] = [
  {
    id: 'title',
    header: 'المصروف',
    cell: ({ category_icon, title, base_note, category_label }) => (
      <div className="flex items-center gap-2.5">
        <CategoryIcon icon={category_icon} />
        <span className="min-w-0">
          <span className="k-cut block" title={title}>
            {title}
          </span>
          <span className="k-cut k-faint block text-2xs leading-[15px]" title={base_note}>
            <Sentence text={base_note || category_label} />
          </span>
        </span>
      </div>
    ),
  },
  {
    id: 'category',
    header: 'الفئة',
    width: '130px',
    minTableWidth: 760,
    cell: ({ category_label }) => <span className="k-soft">{category_label}</span>,
  },
  {
    id: 'date',
    header: 'التاريخ',
    width: '104px',
    cell: ({ expense_date, post_time }) => (
      <>
        <div className="k-ltr">{expense_date ?? '—'}</div>
        {post_time && <div className="sub">{formatClock(post_time)}</div>}
      </>
    ),
  },
  {
    id: 'account',
    header: 'الحساب',
    width: '130px',
    minTableWidth: 880,
    cell: ({ treasury_account_name }) => (
      <span className="two text-sm" title={treasury_account_name ?? undefined}>
        {treasury_account_name || '—'}
      </span>
    ),
  },
  {
    id: 'amount',
    header: 'المبلغ',
    width: '146px',
    cell: ({ amount }) => <Money exact amount={amount} />,
  },
  {
    id: 'status',
    header: 'الحالة',
    width: '112px',
    align: 'center',
    cell: ({ status, repeat_index, repeat_total }) => (
      <>
        <StatusPill {...ExpenseStates[status]} />
        {(repeat_total ?? 0) > 1 && (
          <div className="sub">
            <span className="k-ltr">
              {repeat_index}/{repeat_total}
            </span>
          </div>
        )}
      </>
    ),
  },
]
