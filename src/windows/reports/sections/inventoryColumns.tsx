import type { SectionReports } from '../../../api/kestav/reports'
import { Money } from '../../../ui/Money'
import { Sentence } from '../../../ui/Sentence'
import { EntityLink, formatCell, LatinText, ReferenceText } from '../blocks/cells'
import type { ReportColumn } from '../blocks/ReportTable'

type Report = SectionReports['inventory']
type StockRow = Report['rows'][number]
type Column = ReportColumn<StockRow>

const text = (field: string, header: string, className?: string): Column => ({
  id: field,
  header,
  cell: (row) => (
    <span className={className}>
      <Sentence text={formatCell(row[field])} />
    </span>
  ),
})

const latin = (field: string, header: string): Column => ({
  id: field,
  header,
  cell: (row) => <LatinText>{formatCell(row[field])}</LatinText>,
})

const money = (field: string, header: string, className?: string): Column => ({
  id: field,
  header,
  cell: (row) => <Money exact amount={Number(row[field] ?? 0)} className={className} />,
})

const product = (field: string, idField = 'product_id'): Column => ({
  id: field,
  header: 'المنتج',
  width: '24%',
  cell: (row) => {
    const id = row[idField]
    return (
      <EntityLink kind="product" id={typeof id === 'number' ? id : null}>
        {formatCell(row[field])}
      </EntityLink>
    )
  },
})

const DIRECTIONS = new Map<StockRow[string] | undefined, string>([
  ['in', 'إدخال'],
  ['out', 'إخراج'],
])

export const INVENTORY_COLUMNS: Record<Report['tab'], Column[]> = {
  stock: [
    product('name'),
    latin('sku', 'SKU'),
    text('category', 'التصنيف'),
    text('quantity', 'الكمية'),
    text('available', 'المتاح'),
    money('average_cost', 'متوسط التكلفة'),
    money('value', 'قيمة المخزون'),
    money('sale_price', 'سعر البيع'),
  ],
  low: [
    product('name'),
    text('quantity', 'الكمية الحالية'),
    text('threshold', 'الحد الأدنى'),
    text('shortage', 'النقص', 'k-bad font-semibold'),
  ],
  stagnant: [
    product('name', 'id'),
    text('quantity', 'الكمية'),
    money('value', 'رأس المال المجمد', 'k-warn'),
    text('days', 'أيام بلا بيع'),
    latin('last_sale', 'آخر بيع'),
  ],
  movements: [
    latin('date', 'التاريخ'),
    product('product'),
    text('type', 'نوع الحركة'),
    {
      id: 'direction',
      header: 'الاتجاه',
      cell: ({ direction }) => DIRECTIONS.get(direction) ?? formatCell(direction),
    },
    text('quantity', 'الكمية'),
    money('value', 'القيمة'),
    {
      id: 'source',
      header: 'المصدر',
      cell: ({ source }) => <ReferenceText>{formatCell(source)}</ReferenceText>,
    },
  ],
}
