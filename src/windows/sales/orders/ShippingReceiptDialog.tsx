import { LoaderCircle, TriangleAlert } from 'lucide-react'
import { useEffect, useId, useRef, useState } from 'react'
import { toApiError } from '../../../api/errors'
import { orders } from '../../../api/kestav/orders'
import { FormDialog } from '../../../ui/dialogs/FormDialog'
import { FailedState } from '../../../ui/FailedState'
import { FeatureExplainer } from '../../../ui/FeatureExplainer'
import { LabeledField } from '../../../ui/fields/LabeledField'
import { SegmentedChoice } from '../../../ui/fields/SegmentedChoice'
import { SelectField } from '../../../ui/fields/SelectField'
import { formatMoney } from '../../../ui/formatMoney'
import { ShippingIcon } from '../../../ui/icon'
import { anotherTryAfter } from '../../../ui/lists/readAgain'
import { useRead } from '../../../ui/lists/useRead'
import { FailureNote } from '../../../ui/writes/FailureNote'
import { failureMessage } from '../../../ui/writes/failures'
import { OrderScanSettingsStore } from '../orderScanSettings'
import { orderStatusDisplay } from './orderStatus'
import { useOrderDetails, useOrderLookups } from './queries'
import { ShippingCodeRow } from './ShippingCodeRow'
import { isShippingBlocked, PRE_SHIPPING_STATUSES, saveLastCarrier } from './shippingReceipt'
import type { ShippingScan } from './shippingScan'
import { SINGLE_LABEL, useReceiptForm } from './useReceiptForm'
import { useSaveShippingBarcodes } from './writes'

type ShippingReceiptDialogProps = {
  /** None closes the dialog. */
  scan: ShippingScan | null
  onClose: () => void
  onShowDetails: (orderId: number) => void
}

/** Records the carrier of an order and the carrier's own numbers, typed or scanned. */
export const ShippingReceiptDialog = ({ scan, ...actions }: ShippingReceiptDialogProps) =>
  scan && <OpenReceiptDialog key={scan.code} scan={scan} {...actions} />

type OpenReceiptDialogProps = ShippingReceiptDialogProps & { scan: ShippingScan }

function OpenReceiptDialog({ scan, onClose, onShowDetails }: OpenReceiptDialogProps) {
  const { code, row, receiptMode = false } = scan
  const found = useRead({
    queryKey: ['orders', 'barcode', code],
    queryFn: () => orders.findByBarcode(code),
    enabled: scan.orderId === null,
    retry: false,
    staleTime: 60_000,
    // Another code's order must never stand in for this one.
    placeholderData: undefined,
  })
  const orderId = scan.orderId ?? found.data ?? null
  const details = useOrderDetails(orderId)
  const order = details.data?.order
  const ready = order !== undefined && !details.isFetching
  const lookups = useOrderLookups()
  const carriers = lookups.data?.shipping_companies ?? []
  const autoSave = OrderScanSettingsStore((s) => s.autoSaveShipping) && !receiptMode
  const save = useSaveShippingBarcodes()

  const form = useReceiptForm({ details: details.data, row, carriers, receiptMode })
  const { mode, labels, codes, carrierId, problem } = form
  const [error, setError] = useState<string | null>(null)
  /** The last number was entered before the order had come. */
  const [saveWhenReady, setSaveWhenReady] = useState(false)

  const blocked = isShippingBlocked(order, row)
  const canSave = ready && !blocked && problem === null && !save.isPending
  const saveButton = useId()

  const fields = useRef<HTMLDivElement>(null)
  const fieldAt = (index: number) => fields.current?.querySelectorAll('input')[index]
  // Asks the fields themselves: while the page is busy, the scanner may be ahead of it.
  function focusFirstBlank() {
    const inputs = [...(fields.current?.querySelectorAll('input') ?? [])]
    const first = inputs.find(({ value }) => !value.trim()) ?? inputs[0]
    first?.focus()
  }
  const fieldsOf = order && `${order.id}:${mode}:${labels.length}`
  // biome-ignore lint/correctness/useExhaustiveDependencies: only when other fields have come
  useEffect(() => {
    const focused = document.activeElement
    const isInUse = focused instanceof HTMLInputElement && fields.current?.contains(focused) && focused.value.trim()
    if (fieldsOf && !isInUse) focusFirstBlank()
  }, [fieldsOf])

  function saveCodes() {
    if (orderId === null) return
    if (problem) return setError(problem)
    if (!canSave || carrierId === null) return
    setError(null)
    save.mutate(
      { id: orderId, companyId: carrierId, barcodes: codes },
      {
        onSuccess: () => {
          saveLastCarrier(carrierId)
          onClose()
        },
        onError: (failure) => setError(failureMessage(failure)),
      },
    )
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when both hold
  useEffect(() => {
    if (!ready || !saveWhenReady) return
    setSaveWhenReady(false)
    if (codes.includes('')) focusFirstBlank()
    else saveCodes()
  }, [ready, saveWhenReady])

  function enter(index: number) {
    const next = fieldAt(index + 1)
    if (next) return next.focus()
    if (!autoSave) return canSave ? document.getElementById(saveButton)?.focus() : setError(problem)
    if (ready) return saveCodes()
    setSaveWhenReady(true)
    // Another scan replaces the number; it must not be added to it.
    fieldAt(index)?.select()
  }
  function startOver() {
    setError(null)
    setSaveWhenReady(false)
  }

  const reference = orderId === null ? code : `#${orderId}`
  const status = order?.status ?? row?.status
  const failure = found.error ?? (order ? null : details.error)
  return (
    <FormDialog
      title={`وصل / بوليصة شركة النقل · ${reference}`}
      label={`${receiptMode ? 'وصل شركة النقل' : 'باركود شركة النقل'} — الطلب ${reference}`}
      subtitle={
        order || row ? (
          [
            (order?.customer ?? row?.customer_name) || '—',
            order?.city ?? row?.city,
            formatMoney(order?.total ?? row?.total ?? 0),
          ]
            .filter(Boolean)
            .join(' · ')
        ) : failure ? null : (
          <span className="flex items-center gap-1">
            <LoaderCircle className="i s k-spin" />
            جارٍ البحث عن الطلب…
          </span>
        )
      }
      icon={ShippingIcon}
      closeLabel="إغلاق"
      className="max-h-[min(720px,92vh)] w-[520px]"
      write={save}
      refusal={error}
      hint={autoSave ? 'Enter للانتقال والحفظ' : 'Enter للانتقال'}
      submitLabel={
        <>
          {saveWhenReady && <LoaderCircle className="i k-spin" />}
          {receiptMode ? 'حفظ رقم الوصل' : 'حفظ باركود الشحن'}
        </>
      }
      submitId={saveButton}
      disabled={!canSave}
      enterSubmits={false}
      onSubmit={saveCodes}
      onClose={onClose}
      cancelLabel={null}
      tools={
        orderId !== null && (
          <button type="button" className="k-btn form" disabled={save.isPending} onClick={() => onShowDetails(orderId)}>
            التفاصيل
          </button>
        )
      }
    >
      {found.error && isUnknownCode(found.error) ? (
        <FailedState message={`لا يوجد طلب بالباركود ${code}`} />
      ) : failure ? (
        <FailedState message={failureMessage(failure)} onRetry={anotherTryAfter(failure)} />
      ) : blocked ? (
        <p className="k-note" data-tone="warning">
          <TriangleAlert className="i" />
          هذا الطلب مقفل أو راجع أو ملغي، ولا يمكن تعديل وصل النقل له.
        </p>
      ) : (
        <>
          <p className="flex flex-wrap items-center gap-2">
            <span className="text-ink-soft">الحالة:</span>
            <b className="font-medium">{status ? orderStatusDisplay(status).label : '…'}</b>
            {PRE_SHIPPING_STATUSES.includes(status?.trim() ?? '') && (
              <span className="k-pill ms-auto" data-tone="warning">
                يتحول إلى «جاري الشحن» عند الحفظ
              </span>
            )}
          </p>
          {!lookups.data && <FailureNote error={lookups.error} missing="شركات النقل" />}
          <LabeledField label="شركة النقل">
            <SelectField
              placeholder={lookups.isPending ? 'جارٍ التحميل…' : '— اختر —'}
              value={carrierId}
              onChange={form.setCarrier}
              options={carriers.map(({ id, name }) => ({ value: id, label: name }))}
              disabled={save.isPending}
            />
          </LabeledField>
          {form.hasPieces && (
            <SegmentedChoice
              fill
              label="طريقة أرقام الوصولات"
              value={mode}
              onChange={(next) => {
                form.changeMode(next)
                startOver()
              }}
              options={[
                { value: 'order', label: 'وصل واحد للطلب' },
                { value: 'pieces', label: 'وصل لكل قطعة' },
              ]}
              disabled={save.isPending}
            />
          )}
          {mode === 'order' && form.storedCount > 1 && (
            <p className="k-note">الحفظ بوصل واحد سيستبدل أرقام القطع السابقة؛ تبقى الأرقام القديمة بسجل الحركات.</p>
          )}
          <div ref={fields} className="flex flex-col gap-2">
            <p className="flex items-center gap-2 font-medium text-ink-soft">
              {labels.length > 1 ? `وصل لكل قطعة (${labels.length})` : SINGLE_LABEL}
              <FeatureExplainer
                label="شرح أرقام الوصولات"
                text="اكتب الرقم كما مطبوع بوصل شركة النقل، أو امسح باركوده. وصل واحد يكفي للطلب؛ اختر وصل لكل قطعة إذا شركة النقل تعطي أرقاماً منفصلة. الرقم محفوظ مع الطلب ويظهر بالبحث والطباعة والسجل."
              />
              <span className="ms-auto flex items-center gap-2">
                {!ready && <LoaderCircle className="i s k-spin" />}
                <span className="k-ltr">
                  {codes.filter(Boolean).length}/{labels.length}
                </span>
              </span>
            </p>
            {labels.map((label, index) => (
              <ShippingCodeRow
                // biome-ignore lint/suspicious/noArrayIndexKey: a field is its place
                key={index}
                label={label}
                fieldLabel={`${receiptMode ? 'رقم وصل شركة النقل' : 'باركود الشحن'} ${index + 1}`}
                value={form.values[index] ?? ''}
                onChange={(text) => {
                  form.changeCode(index, text)
                  startOver()
                }}
                onEnter={() => enter(index)}
                isDuplicate={codes[index] !== '' && codes.indexOf(codes[index] ?? '') < index}
                disabled={save.isPending}
              />
            ))}
          </div>
        </>
      )}
    </FormDialog>
  )
}

/** A code that nobody could look up isn't an unknown one. */
function isUnknownCode(thrown: unknown): boolean {
  const { kind } = toApiError(thrown)
  return kind === 'not_found' || kind === 'validation'
}
