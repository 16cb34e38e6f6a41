import { useState } from 'react'
import { type CatalogEntry, catalog } from '../../../api/kestav/catalog'
import { DRAFT_SCOPE } from '../../../marks'
import { BusyButton } from '../../../ui/BusyButton'
import { CheckField } from '../../../ui/fields/CheckField'
import { LabeledField } from '../../../ui/fields/LabeledField'
import { NumberInput } from '../../../ui/fields/NumberInput'
import { pressedOnce } from '../../../ui/keys/pressedOnce'
import { PanelCard } from '../../../ui/PanelCard'
import { useWrite } from '../../../ui/writes/useWrite'

type CatalogListingProps = {
  entry: CatalogEntry
  /** The model is on its way to the server, which would still judge by what it was. */
  isSaving: boolean
}

/** Whether the store shows the model, and the way into the stock for one that isn't there yet. */
export function CatalogListing({ entry: { id, listing }, isSaving }: CatalogListingProps) {
  const [price, setPrice] = useState(0)
  const [isShownAtPos, setShownAtPos] = useState(false)
  const isPublished = listing?.is_published ?? false
  const productId = listing?.inventory_product_id
  const publish = useWrite({
    send: (publish: boolean) => catalog.listing(id, { publish, policy: 'request' }),
    success: (published) => (published ? 'نُشر في المتجر بطلب التوفير' : 'أُوقف النشر'),
    refreshes: ['catalog'],
    endsRefreshed: true,
  })
  const activate = useWrite({
    send: () => catalog.activate(id, price, isShownAtPos),
    success: (_nothing, { product_id }) => `فُعّل في المخزون (منتج رقم ${product_id}) بكمية 0`,
    refreshes: ['catalog', 'products', 'pos'],
    endsRefreshed: true,
  })
  return (
    <div {...DRAFT_SCOPE}>
      <PanelCard title="النشر والمخزون">
        <p className="k-soft pb-2">
          {isPublished ? 'منشور في المتجر' : 'غير منشور'}
          {productId ? ` · مربوط بمنتج المخزون رقم ${productId}` : ' · غير موجود في المخزون'}
        </p>
        {!productId && (
          <>
            <BusyButton
              className="k-btn"
              busy={publish.isPending}
              disabled={isSaving}
              onClick={pressedOnce(() => publish.mutate(!isPublished))}
            >
              {isPublished ? 'إيقاف النشر' : 'نشر بطلب التوفير'}
            </BusyButton>
            <div className="k-box my-3 grid gap-2.5">
              <div className="flex flex-wrap items-end gap-4">
                <LabeledField label="سعر البيع لتفعيله في المخزون">
                  <NumberInput label="سعر البيع لتفعيله في المخزون" value={price} onChange={setPrice} />
                </LabeledField>
                <span className="flex h-10 items-center">
                  <CheckField label="يظهر للكاشير" checked={isShownAtPos} onChange={setShownAtPos} />
                </span>
                <BusyButton
                  className="k-btn h-10"
                  busy={activate.isPending}
                  disabled={isSaving || price === 0}
                  onClick={() => activate.mutate()}
                >
                  تفعيل في المخزون
                </BusyButton>
              </div>
              <p className="k-faint text-xs">
                ينشئ منتجاً بكمية 0 فقط — الكمية تأتي من فواتير الشراء والتحويلات كأي منتج.
              </p>
            </div>
          </>
        )}
      </PanelCard>
    </div>
  )
}
