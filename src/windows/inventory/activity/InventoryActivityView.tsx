import { useMutation } from '@tanstack/react-query'
import { FileDown, Printer, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { type InventoryMovement, inventoryActivity } from '../../../api/kestav/inventoryActivity'
import { formatDateTime, formatNumber } from '../../../format'
import { NO_DRAFT } from '../../../marks'
import { ConnectionStore } from '../../../state/connection'
import { useTimeFormat } from '../../../state/timeFormat'
import { toast } from '../../../state/toasts'
import { BusyButton } from '../../../ui/BusyButton'
import { downloadCsv } from '../../../ui/downloadFile'
import { FeatureExplainer } from '../../../ui/FeatureExplainer'
import { FilterDay } from '../../../ui/fields/FilterDate'
import { SearchField } from '../../../ui/fields/SearchField'
import { SelectField } from '../../../ui/fields/SelectField'
import { IconButton } from '../../../ui/IconButton'
import { ListTable } from '../../../ui/lists/ListTable'
import { listPage } from '../../../ui/lists/listPage'
import type { TableColumn } from '../../../ui/lists/tableColumn'
import { useLastReply } from '../../../ui/lists/useLastReply'
import { useListView } from '../../../ui/lists/useListView'
import { useRead } from '../../../ui/lists/useRead'
import { failureMessage } from '../../../ui/writes/failures'
import { formatAuditNumber } from '../audit/auditWords'
import type { StockDocumentKind } from '../targets'
import { MovementSheet } from './MovementSheet'
import { movementKindLabel } from './movementSource'

type InventoryActivityViewProps = {
  /** The signed-in context; it belongs into every cache key. */
  scope: string
  /** Whether the products window is the active one. */
  active: boolean
  /** Limits the log to one product. */
  productId?: number
  onClearProduct: () => void
  /** Asks for the product's card. */
  onProduct: (productId: number) => void
  /** Asks for a count session. */
  onAudit: (sessionId: number) => void
  onStockDocument?: (document: StockDocumentKind, id: number) => void
}

const LONGEST_SEARCH = 150
type Filters = { branch: string; direction: '' | 'in' | 'out'; from: string; to: string }
const NO_FILTERS: Filters = { branch: '', direction: '', from: '', to: '' }

/** As high as the buttons beside it. */
const BAR_FIELD = 'h-9 w-auto max-w-44 flex-none max-[1240px]:max-w-40'

/** Whatever moved stock in the branches, newest first. */
export function InventoryActivityView(props: InventoryActivityViewProps) {
  const { scope, active, productId, onClearProduct, onProduct, ...ways } = props
  // The sheet shows a time.
  useTimeFormat()
  const isOffline = ConnectionStore((s) => s.status === 'offline')
  const [selected, select] = useState<InventoryMovement | null>(null)
  const view = useListView({ tab: '' as string, filters: NO_FILTERS, onMove: () => select(null) })
  const { filters, search, page, pageSize } = view
  const filter = { ...filters, search, page, pageSize, productId }

  const log = useRead({
    queryKey: ['inventory-activity', scope, filter],
    queryFn: async () => listPage(await inventoryActivity.list(filter)),
    enabled: active,
  })
  const { data } = log
  const branches = useLastReply(data)?.branches
  const report = (error: unknown) => toast.error(failureMessage(error))
  const save = useMutation({
    mutationFn: inventoryActivity.export,
    onSuccess: ({ filename, content }) => downloadCsv(filename, content),
    onError: report,
  })
  const print = useMutation({ mutationFn: inventoryActivity.print, onError: report })
  /** What goes out is what the screen has found. */
  const canTake = !log.isFetching && view.text.trim() === search && data?.available === true && data.total > 0

  const date = (name: 'from' | 'to', label: string) => (
    <div className="k-soft flex flex-none items-center gap-1.5 text-xs">
      {label}
      <FilterDay
        clearable
        aria-label={label}
        className="h-9 w-auto"
        value={filters[name]}
        onChange={(value) => view.applyFilters({ ...filters, [name]: value })}
      />
    </div>
  )
  return (
    <>
      <div className="k-toolbar">
        <div className="k-grow">
          <h2 className="flex items-center gap-2 text-md font-semibold">
            حركة المخزون
            <FeatureExplainer
              label="شرح سجل حركة المخزون"
              text="تتابع دخول وخروج الأصناف وربطها بالبيع والشراء والتحويل والجرد. الحركة المرتبطة بسجل كمية تظهر مرة واحدة. الرصيد غير الموثق يظهر — بدل تخمينه، وتغييرات الكمية القديمة تظهر كتغيير ملتقط."
            />
          </h2>
          <p className="k-soft text-xs">اختر حركة حتى تشوف تفاصيلها والمستند المرتبط بيها.</p>
        </div>
        <FeatureExplainer
          label="شرح طباعة وتصدير المخزون"
          text="الطباعة والتصدير يشملان كل الحركات ضمن البحث والفترة والفرع المختار، مو الصفحة الحالية فقط. تظهر التكلفة إذا عندك صلاحيتها، والرصيد غير الموثق يبقى —."
        />
        <BusyButton className="k-btn" busy={print.isPending} disabled={!canTake} onClick={() => print.mutate(filter)}>
          <Printer className="i" />
          طباعة / PDF
        </BusyButton>
        <BusyButton className="k-btn" busy={save.isPending} disabled={!canTake} onClick={() => save.mutate(filter)}>
          <FileDown className="i" />
          تصدير CSV
        </BusyButton>
        <IconButton label="تحديث حركة المخزون" disabled={log.isFetching} onClick={() => void log.refetch()}>
          <RefreshCw className={log.isFetching ? 'i k-spin' : 'i'} />
        </IconButton>
      </div>
      {isOffline && (
        <p className="k-note flex-none" data-tone="warning" role="status">
          الاتصال مقطوع؛ حدّث السجل عند رجوع الإنترنت حتى تشوف الحركات الجديدة.
        </p>
      )}
      <div className="k-toolbar flex-wrap" {...NO_DRAFT}>
        <SearchField
          className="min-w-56!"
          {...view.searchField}
          onChange={(text) => view.searchField.onChange(text.slice(0, LONGEST_SEARCH))}
          placeholder="ابحث باسم الصنف، SKU أو الباركود..."
          busy={log.isFetching}
        />
        {productId !== undefined && (
          <button type="button" className="k-btn on" onClick={onClearProduct}>
            كل الأصناف
          </button>
        )}
        <SelectField
          aria-label="الفرع"
          className={BAR_FIELD}
          value={filters.branch}
          placeholder="كل الفروع المسموحة"
          disabled={!branches}
          options={(branches ?? []).map(({ id, name }) => ({ value: String(id), label: name }))}
          onChange={(branch) => view.applyFilters({ ...filters, branch })}
        />
        <SelectField
          aria-label="اتجاه الحركة"
          className={BAR_FIELD}
          value={filters.direction}
          placeholder="الدخول والخروج"
          options={DIRECTIONS}
          onChange={(direction) => view.applyFilters({ ...filters, direction })}
        />
        {date('from', 'من تاريخ')}
        {date('to', 'إلى تاريخ')}
      </div>
      {data?.notice && <p className="k-note flex-none">{data.notice}</p>}
      <ListTable
        label="حركة المخزون"
        columns={COLUMNS}
        list={log}
        paging={view.paging}
        noun="حركة"
        emptyTitle={data?.available === false ? 'سجل الحركة غير مهيأ' : 'ماكو حركات ضمن التصفية'}
        emptyHint="غيّر الفترة أو الفرع حتى تظهر الحركات المسجلة."
        activeId={selected?.id}
        onOpen={select}
      />
      <MovementSheet
        {...ways}
        movement={selected}
        showCost={data?.can_view_cost === true}
        onProduct={onProduct}
        onClose={() => select(null)}
      />
    </>
  )
}

const DIRECTIONS = [
  { value: 'in' as const, label: 'دخول مخزون' },
  { value: 'out' as const, label: 'خروج مخزون' },
]

const COLUMNS: TableColumn<InventoryMovement>[] = [
  {
    id: 'item',
    header: 'الصنف / الفرع',
    cell: ({ product_name, branch_name, sku, variant }) => (
      <>
        <b className="k-cut font-medium">{product_name}</b>
        <div className="sub k-cut">
          {branch_name} · <bdi dir="ltr">{sku}</bdi>
          {variant && ` · ${variant}`}
        </div>
      </>
    ),
  },
  {
    id: 'kind',
    header: 'نوع الحركة',
    width: '22%',
    cell: (movement) => (
      <>
        {movementKindLabel(movement)}
        {movement.reversal && ' · عكس حركة'}
        <div className="sub k-cut">{movement.actor_name || 'المنفذ غير مسجل'}</div>
      </>
    ),
  },
  {
    id: 'quantity',
    header: 'الكمية',
    width: '90px',
    align: 'center',
    cell: ({ direction, quantity }) => (
      <b className={direction === 'in' ? 'k-good' : 'k-bad'}>
        <bdi dir="ltr">
          {direction === 'in' ? '+' : '\u2212'}
          {formatNumber(quantity)}
        </bdi>
      </b>
    ),
  },
  {
    id: 'before',
    header: 'قبل الحركة',
    width: '90px',
    minTableWidth: 760,
    align: 'center',
    cell: ({ before }) => formatAuditNumber(before),
  },
  {
    id: 'after',
    header: 'بعد الحركة',
    width: '90px',
    align: 'center',
    cell: ({ after }) => formatAuditNumber(after),
  },
  {
    id: 'at',
    header: 'التاريخ والوقت',
    width: '158px',
    cell: ({ created_at }) => <div className="when">{formatDateTime(created_at)}</div>,
  },
]
