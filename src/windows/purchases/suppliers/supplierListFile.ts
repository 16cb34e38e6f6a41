import type { Supplier } from '../../../api/kestav/suppliers'
import { downloadCsv } from '../../../ui/downloadFile'
import { csvText } from '../../../ui/lists/csvText'

const HEADER = [
  'المورد',
  'الهاتف',
  'هاتف إضافي',
  'العنوان',
  'إجمالي المشتريات',
  'المستحق للمورد',
  'رصيد لنا',
  'آخر تعامل',
]

export const supplierListText = (rows: readonly Supplier[]): string =>
  csvText([
    HEADER,
    ...rows.map(({ name, phone, phone2, address, total_purchases, remaining, last_transaction }) => [
      ...[name, phone, phone2, address, String(total_purchases)],
      ...[Math.max(remaining, 0), Math.max(-remaining, 0), last_transaction],
    ]),
  ])

export const exportSuppliersCsv = (rows: readonly Supplier[]): void =>
  downloadCsv('KESTAV-suppliers.csv', supplierListText(rows))
