import type { ReportInvoiceRow } from '../../../api/kestav/reports'
import { StatusPill } from '../../../ui/StatusPill'
import type { Tone } from '../../../ui/tones'
import { wordLabel } from '../../../ui/wordLabel'
import { dateColumn, EntityLink, moneyColumn, textColumn } from './cells'
import type { ReportColumn } from './ReportTable'

const SALE_TYPES = { cash: 'نقدي', credit: 'آجل', bank: 'بنك' }

/** By the server's words. */
const STATE_TONES = new Map<string, Tone>([
  ['مدفوعة', 'success'],
  ['جزئية', 'azure'],
  ['آجلة', 'warning'],
  ['ملغاة', 'danger'],
  ['مرتجعة', 'neutral'],
])

const payment: ReportColumn<ReportInvoiceRow> = {
  id: 'payment',
  header: 'طريقة الدفع',
  width: '84px',
  cell: ({ sale_type }) => wordLabel(SALE_TYPES, sale_type) || '—',
}

/** Of a list of invoices, with how they were paid or where they were made. */
export const invoiceColumns = (place: 'payment' | 'branch'): ReportColumn<ReportInvoiceRow>[] => [
  dateColumn(),
  {
    id: 'id',
    header: 'رقم الفاتورة',
    width: '84px',
    cell: ({ id }) => (
      <EntityLink kind="invoice" id={id}>
        <span className="k-ltr">#{id}</span>
      </EntityLink>
    ),
  },
  {
    id: 'customer',
    header: 'العميل',
    cell: ({ customer_id, customer }) => (
      <EntityLink kind="customer" id={customer_id}>
        {customer || '—'}
      </EntityLink>
    ),
  },
  {
    id: 'employee',
    header: 'الموظف',
    cell: ({ employee_id, employee }) => (
      <EntityLink kind="employee" id={employee_id}>
        {employee || '—'}
      </EntityLink>
    ),
  },
  place === 'payment' ? payment : textColumn('branch', 'الفرع', { width: '104px' }),
  moneyColumn('gross', 'الإجمالي'),
  moneyColumn('discount', 'الخصم'),
  moneyColumn('total', 'الصافي'),
  moneyColumn('paid', 'المدفوع'),
  moneyColumn('remaining', 'المتبقي', (value) => value > 0 && 'k-warn'),
  {
    id: 'state',
    header: 'الحالة',
    width: '94px',
    cell: ({ state }) => <StatusPill label={state} tone={STATE_TONES.get(state) ?? 'neutral'} />,
  },
]
