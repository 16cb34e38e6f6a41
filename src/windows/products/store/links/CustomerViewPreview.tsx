import { useState } from 'react'
import type { RecommendationPreview } from '../../../../api/kestav/recommendations'
import { useRead } from '../../../../ui/lists/useRead'
import { PanelCard } from '../../../../ui/PanelCard'
import { type PickedProduct, ProductPicker } from '../../ProductPicker'
import { ReadState } from '../../ReadState'
import { PanelStack } from '../PanelStack'
import { customerViewQuery } from './queries'

type Shown = { id: number; text?: string | null }

const SECTIONS: readonly { title: string; itemsOf: (view: RecommendationPreview) => Shown[] }[] = [
  { title: 'ملحقات متوافقة', itemsOf: ({ accessories }) => accessories.map(({ id, note }) => ({ id, text: note })) },
  { title: 'يُشترى عادة معه', itemsOf: ({ bought_together }) => bought_together.map((id) => ({ id })) },
  {
    title: 'خيار أفضل',
    itemsOf: ({ upgrades }) => upgrades.map(({ id, benefits }) => ({ id, text: benefits?.join('، ') })),
  },
  { title: 'منتجات مشابهة', itemsOf: ({ similar }) => similar.map((id) => ({ id })) },
]

/** The recommendations on one product's page. */
export function CustomerViewPreview() {
  const [product, setProduct] = useState<PickedProduct | null>(null)
  const read = useRead(customerViewQuery(product?.id))
  const view = read.data
  return (
    <PanelStack>
      <PanelCard title="معاينة صفحة المنتج كما يراها الزبون">
        <ProductPicker label="المنتج" value={product} onPick={setProduct} className="min-h-9 max-w-2xl" />
        {product && <ReadState read={read} />}
        {product && view && (
          <div className="grid gap-x-8 gap-y-4 py-3 lg:grid-cols-2">
            {SECTIONS.map(({ title, itemsOf }) => (
              <PreviewSection key={title} title={title} items={itemsOf(view)} names={view.names} />
            ))}
          </div>
        )}
      </PanelCard>
    </PanelStack>
  )
}

type PreviewSectionProps = { title: string; items: readonly Shown[]; names: RecommendationPreview['names'] }

const PreviewSection = ({ title, items, names }: PreviewSectionProps) => (
  <section aria-label={title}>
    <h3 className="border-line border-b pb-1 font-semibold">{title}</h3>
    {items.length === 0 && <p className="k-faint pt-1.5">لا شيء — القسم لا يظهر للزبون.</p>}
    <ul>
      {items.map(({ id, text }) => (
        <li key={id} className="pt-1.5">
          <bdi dir="rtl">{names[id] ?? `#${id}`}</bdi>
          {text && <span className="k-soft"> — {text}</span>}
        </li>
      ))}
    </ul>
  </section>
)
