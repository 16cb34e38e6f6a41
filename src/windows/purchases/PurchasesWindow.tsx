import { Clock, FilePenLine, Plus, ReceiptText, ShoppingBag } from 'lucide-react'
import { useMemo, useState } from 'react'
import { PURCHASE_TABS, type PurchaseRow, type PurchaseTab } from '../../api/kestav/purchases'
import { formatNumber } from '../../format'
import { usePageDetails } from '../../navigation/pageDetails'
import { useNavigationRequest, useWindowTarget } from '../../navigation/windowNavigation'
import { ConnectionStore } from '../../state/connection'
import { useScopeChange } from '../../state/session'
import { toast } from '../../state/toasts'
import { WindowStore } from '../../state/windows'
import { ConfirmDialog } from '../../ui/dialogs/ConfirmDialog'
import { FilterPopover } from '../../ui/dialogs/FilterPopover'
import { DateField } from '../../ui/fields/DateField'
import { LabeledField } from '../../ui/fields/LabeledField'
import { SearchField } from '../../ui/fields/SearchField'
import { SelectField } from '../../ui/fields/SelectField'
import { useKeyLayer } from '../../ui/keys/keyLayers'
import { ListTable } from '../../ui/lists/ListTable'
import { useLastReply } from '../../ui/lists/useLastReply'
import { useListView } from '../../ui/lists/useListView'
import { StatCard } from '../../ui/StatCard'
import { TabStrip } from '../../ui/TabStrip'
import { FailureNote } from '../../ui/writes/FailureNote'
import { PurchaseDetailsSheet } from './PurchaseDetailsSheet'
import { PurchaseEditor } from './PurchaseEditor'
import { PurchaseRowActions } from './PurchaseRowActions'
import { purchaseColumns } from './purchaseColumns'
import { PurchaseDraftStore } from './purchaseDraftStore'
import { PurchaseTargetStore } from './purchaseTargetStore'
import { PurchaseTabLabels } from './purchaseWords'
import { usePurchaseList } from './queries'
import { usePurchaseSave } from './usePurchaseSave'
import { usePurchaseTarget } from './usePurchaseTarget'
import { useCancelPurchase } from './writes'

const emptyPurchaseFilters = { supplierId: '', dateFrom: '', dateTo: '' }
const openEditor = () => PurchaseDraftStore.getState().setOpen(true)

const EDITOR_IS_OPEN = 'عندك إدخال مشتريات مفتوح؛ أغلقه بعد الحفظ حتى ينفتح المستند المطلوب.'

export function PurchasesWindow() {
  const active = WindowStore((s) => s.active === 'purchases')
  const online = ConnectionStore((s) => s.status === 'online')
  const isEditing = PurchaseDraftStore((s) => s.open)
  const view = useListView({ tab: 'all' as PurchaseTab, filters: emptyPurchaseFilters })
  const { tab, page, pageSize, search, filters } = view
  const [openId, setOpenId] = useState<number | null>(null)
  const [cancelling, setCancelling] = useState<PurchaseRow | null>(null)
  useScopeChange(() => setOpenId(null))

  const { supplierId, dateFrom, dateTo } = filters
  const list = usePurchaseList(
    {
      tab,
      page,
      pageSize,
      search,
      supplierId: Number(supplierId) || undefined,
      dateFrom: dateFrom || undefined,
      dateTo: dateTo || undefined,
    },
    active,
  )
  const known = useLastReply(list.data)
  const suppliers = known?.suppliers ?? []
  const summary = known?.summary
  const target = usePurchaseTarget({ active, isEditing, openId, onOpen: setOpenId })
  const shown = list.data?.rows.find(({ id }) => id === openId) ?? target.source?.data
  const saving = usePurchaseSave()
  const cancel = useCancelPurchase()
  const rowActions = useMemo(
    () => (purchase: PurchaseRow) => (
      <PurchaseRowActions purchase={purchase} online={online} onOpen={setOpenId} onCancel={setCancelling} />
    ),
    [online],
  )

  useKeyLayer('drawer', active, (event) => {
    if (event.code !== 'KeyN' || !(event.ctrlKey || event.metaKey)) return 'below'
    openEditor()
    return 'taken'
  })
  useNavigationRequest('purchases', (asked) => {
    const askedTab = PURCHASE_TABS.find((id) => id === asked.tab)
    view.goTo({ ...(askedTab && { tab: askedTab }), ...(asked.page && { page: asked.page }) })
    if (!asked.entityId) return
    PurchaseTargetStore.getState().open(asked.entityId)
    // The editor's own notice may lie under the assistant's panel.
    if (isEditing) toast.info(EDITOR_IS_OPEN)
  })
  useWindowTarget({ window: 'purchases', tab, page, entityId: openId ?? undefined })
  usePageDetails('purchases', {
    tab,
    search: view.text,
    filters,
    total: list.data?.total,
    record:
      openId === null
        ? undefined
        : { id: openId, name: `${shown?.invoice_no ?? `#${openId}`} ${shown?.supplier ?? ''}`.trim() },
  })

  const tabCard = (id: PurchaseTab) => ({ active: tab === id, onClick: () => view.narrow({ tab: id }) })
  return (
    <div className="flex min-h-0 flex-1 flex-col [@media(min-height:721px)]:relative">
      <div className="k-frame-body" inert={isEditing}>
        <div className="k-four k-stats">
          <StatCard
            label="إجمالي المشتريات"
            value={formatNumber(Math.round(summary?.total_amount ?? 0))}
            unit="د.ع"
            icon={ShoppingBag}
            tone="azure"
            loading={!summary}
          />
          <StatCard
            label="عدد الطلبات"
            value={formatNumber(summary?.count ?? 0)}
            icon={ReceiptText}
            tone="success"
            loading={!summary}
          />
          <StatCard
            label="مسودات"
            value={formatNumber(summary?.draft ?? 0)}
            unit="طلب"
            icon={FilePenLine}
            tone="warning"
            loading={!summary}
            {...tabCard('draft')}
          />
          <StatCard
            label="بانتظار الدفع"
            value={formatNumber(summary?.unpaid ?? 0)}
            unit="طلب"
            icon={Clock}
            tone="violet"
            loading={!summary}
            {...tabCard('unpaid')}
          />
        </div>
        <div className="k-toolbar">
          <FilterPopover {...view.filterPopover}>
            <LabeledField label="المورد" wide>
              <SelectField
                {...view.filterField('supplierId')}
                placeholder="كل الموردين"
                options={suppliers.map(({ id, name }) => ({ value: String(id), label: name }))}
              />
            </LabeledField>
            {!known && <FailureNote error={list.error} missing="الموردين" className="full" />}
            <LabeledField label="من تاريخ">
              <DateField {...view.filterField('dateFrom')} />
            </LabeledField>
            <LabeledField label="إلى تاريخ">
              <DateField {...view.filterField('dateTo')} />
            </LabeledField>
          </FilterPopover>
          <SearchField
            {...view.searchField}
            placeholder="بحث برقم الطلب، اسم المورد، رقم الفاتورة…"
            busy={list.isFetching && search !== '' && search === view.text.trim()}
          />
          <NewPurchaseButton />
        </div>
        <TabStrip
          label="حالات المشتريات"
          tabs={PURCHASE_TABS.map((id) => ({ id, label: PurchaseTabLabels[id], count: list.data?.counts[id] }))}
          {...view.tabStrip}
        />
        <ListTable
          label="جدول المشتريات"
          columns={purchaseColumns}
          list={list}
          paging={view.paging}
          noun="طلب شراء"
          emptyTitle={view.isNarrowed ? 'لا توجد مشتريات مطابقة' : 'لا توجد مشتريات في هذا القسم'}
          activeId={openId}
          onOpen={({ id }) => setOpenId(id)}
          rowActions={rowActions}
        />
        <PurchaseDetailsSheet
          purchase={openId === null ? undefined : shown}
          read={shown ? null : target.source}
          onClose={() => setOpenId(null)}
        />
        <ConfirmDialog
          open={cancelling !== null}
          title="إلغاء طلب الشراء"
          tone="danger"
          message={`سيتم إلغاء ${cancelling?.invoice_no} من ${cancelling?.supplier}. يعكس KESTAV أثره على المخزون والدفعات.`}
          confirmLabel="إلغاء الطلب"
          busy={cancel.isPending}
          onConfirm={() => cancelling && cancel.mutate(cancelling, { onSettled: () => setCancelling(null) })}
          onClose={() => !cancel.isPending && setCancelling(null)}
        />
      </div>
      {isEditing && (
        <PurchaseEditor
          choice={{
            suppliers,
            missing: known ? null : list.error ? <FailureNote error={list.error} /> : <p>جارٍ تحميل الموردين…</p>,
          }}
          active={active}
          saving={saving}
          notice={target.isWaiting ? EDITOR_IS_OPEN : null}
        />
      )}
    </div>
  )
}

function NewPurchaseButton() {
  const hasDraft = PurchaseDraftStore((s) => s.lines.length > 0 || s.supplier !== null)
  const isClosed = PurchaseDraftStore((s) => !s.open)
  return (
    <button type="button" className="k-btn primary relative" title="Ctrl+N" onClick={openEditor}>
      <Plus className="i" />
      {hasDraft ? 'متابعة فاتورة الشراء' : 'فاتورة شراء جديدة'}
      {hasDraft && isClosed && (
        <span
          role="img"
          aria-label="مسودة غير محفوظة"
          title="مسودة غير محفوظة"
          className="absolute -top-1 -left-1 size-2.5 rounded-full bg-warning shadow-[0_0_0_2px_white]"
        />
      )}
    </button>
  )
}
