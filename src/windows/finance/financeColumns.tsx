import type { FinanceVoucher, JournalPage, LoanContract, TreasuryAccount } from '../../api/kestav/finance'
import type { TableColumn } from '../../ui/lists/tableColumn'
import { Money } from '../../ui/Money'
import { Sentence } from '../../ui/Sentence'
import { wordLabel } from '../../ui/wordLabel'
import { FinanceStatusChip } from './FinanceStatusChip'
import { AccountTypeLabels, VoucherKindLabels } from './financeWords'

const Two = ({ first, second }: { first: React.ReactNode; second: React.ReactNode }) => (
  <>
    <div className="k-cut">{first}</div>
    <div className="sub k-cut">{second}</div>
  </>
)

export const voucherColumns: TableColumn<FinanceVoucher>[] = [
  {
    id: 'number',
    header: 'السند / التاريخ',
    width: '120px',
    cell: ({ number, transaction_date }) => (
      <>
        <b>{number}</b>
        <div className="sub k-ltr">{transaction_date}</div>
      </>
    ),
  },
  {
    id: 'party',
    header: 'الجهة / السبب',
    cell: ({ party_name, category_label }) => <Two first={party_name || '—'} second={category_label} />,
  },
  {
    id: 'kind',
    header: 'نوع العملية',
    width: '110px',
    minTableWidth: 700,
    cell: ({ kind }) => wordLabel(VoucherKindLabels, kind),
  },
  { id: 'amount', header: 'المبلغ', width: '146px', cell: ({ amount }) => <Money exact amount={amount} /> },
  { id: 'account', header: 'الحساب', minTableWidth: 850, cell: ({ account_name }) => account_name || '—' },
  {
    id: 'status',
    header: 'الحالة',
    width: '130px',
    align: 'center',
    cell: ({ status }) => <FinanceStatusChip state={status} />,
  },
]

export const loanColumns: TableColumn<LoanContract>[] = [
  {
    id: 'number',
    header: 'العقد / الجهة',
    cell: ({ number, party_name }) => <Two first={<b>{number}</b>} second={party_name} />,
  },
  {
    id: 'principal',
    header: 'أصل القرض',
    width: '140px',
    cell: ({ principal }) => <Money exact amount={principal} />,
  },
  {
    id: 'remaining',
    header: 'المتبقي',
    width: '180px',
    cell: ({ remaining_total, progress }) => (
      <>
        <Money exact amount={remaining_total} />
        <progress className="k-progress mt-1" max={100} value={progress} aria-label="نسبة السداد" />
      </>
    ),
  },
  {
    id: 'next',
    header: 'القسط القادم',
    width: '150px',
    minTableWidth: 700,
    cell: ({ next_due, next_amount }) => (
      <Two
        first={next_due ? <span className="k-ltr">{next_due}</span> : '—'}
        second={<Money exact amount={next_amount} />}
      />
    ),
  },
  {
    id: 'status',
    header: 'الحالة',
    width: '130px',
    align: 'center',
    cell: ({ overdue, status }) => <FinanceStatusChip state={overdue ? 'overdue' : status} />,
  },
]

export const accountColumns: TableColumn<TreasuryAccount>[] = [
  { id: 'name', header: 'الحساب', cell: ({ name }) => name },
  { id: 'type', header: 'النوع', width: '120px', cell: ({ type }) => wordLabel(AccountTypeLabels, type) },
  { id: 'balance', header: 'الرصيد الحالي', width: '200px', cell: ({ balance }) => <Money exact amount={balance} /> },
]

export const journalColumns: TableColumn<JournalPage['rows'][number]>[] = [
  {
    id: 'number',
    header: 'القيد',
    width: '130px',
    cell: ({ number, date }) => (
      <>
        <b>{number}</b>
        <div className="sub k-ltr">{date}</div>
      </>
    ),
  },
  { id: 'debit', header: 'مدين', cell: ({ debit }) => debit },
  { id: 'credit', header: 'دائن', cell: ({ credit }) => credit },
  { id: 'amount', header: 'المبلغ', width: '146px', cell: ({ amount }) => <Money exact amount={amount} /> },
  {
    id: 'description',
    header: 'الوصف',
    minTableWidth: 950,
    cell: ({ description }) => <Sentence text={description} />,
  },
]
