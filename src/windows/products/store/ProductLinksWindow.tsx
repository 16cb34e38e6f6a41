import { Eye, Link2, Package } from 'lucide-react'
import { useRef, useState } from 'react'
import { WindowStore } from '../../../state/windows'
import { useLeaveQuestion } from '../../../ui/dialogs/useLeaveQuestion'
import { TabStrip } from '../../../ui/TabStrip'
import { CustomerViewPreview } from './links/CustomerViewPreview'
import { ProductBundles } from './links/ProductBundles'
import { ProductRelations } from './links/ProductRelations'

const TABS = [
  { id: 'relations', label: 'علاقات المنتجات', icon: Link2 },
  { id: 'bundles', label: 'الباقات', icon: Package },
  { id: 'preview', label: 'ما يراه الزبون', icon: Eye },
] as const
type LinksTab = (typeof TABS)[number]['id']

/** What the online store recommends beside a product. */
export function ProductLinksWindow() {
  const active = WindowStore((s) => s.active === 'productLinks')
  const [tab, setTab] = useState<LinksTab>('relations')
  const frame = useRef<HTMLDivElement>(null)
  const { leave, question } = useLeaveQuestion(frame)
  return (
    <div ref={frame} className="k-frame-body">
      <p className="k-soft">
        المتجر لا يخمّن التوافق: «الملحقات المتوافقة» لا تظهر للزبون إلا إذا أكّدها موظف. الباقات تُحسب بالأسعار الحالية
        بلا خصم وهمي.
      </p>
      <TabStrip label="أقسام التوصيات" tabs={TABS} value={tab} onChange={(next) => leave(() => setTab(next))} />
      {question}
      {tab === 'relations' && <ProductRelations enabled={active} />}
      {tab === 'bundles' && <ProductBundles enabled={active} />}
      {tab === 'preview' && <CustomerViewPreview />}
    </div>
  )
}
