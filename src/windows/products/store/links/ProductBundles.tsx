import { Plus } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import type { ProductBundle } from '../../../../api/kestav/recommendations'
import { formatNumber } from '../../../../format'
import { useLeaveQuestion } from '../../../../ui/dialogs/useLeaveQuestion'
import { intoView } from '../../../../ui/intoView'
import { useRead } from '../../../../ui/lists/useRead'
import { PanelCard } from '../../../../ui/PanelCard'
import { ReadState } from '../../ReadState'
import { PanelStack } from '../PanelStack'
import { BundleEditor } from './BundleEditor'
import { bundlesQuery } from './queries'

/** Products that the store sells together, at the sum of their prices. */
export function ProductBundles({ enabled }: { enabled: boolean }) {
  const read = useRead({ ...bundlesQuery, enabled })
  const bundles = read.data
  const [editor, setEditor] = useState<{ bundle: ProductBundle | null; opening: number } | null>(null)
  const openings = useRef(0)
  const place = useRef<HTMLDivElement>(null)
  const { leave, question } = useLeaveQuestion(place)
  // It opens above the list, whose end may have been in view.
  useEffect(() => {
    if (editor) intoView(place.current)
  }, [editor])
  const open = (bundle: ProductBundle | null) => leave(() => setEditor({ bundle, opening: ++openings.current }))
  return (
    <PanelStack>
      {question}
      {editor ? (
        <div ref={place}>
          <BundleEditor
            key={editor.opening}
            bundle={editor.bundle}
            // A save may end when another bundle is open by now.
            onClose={() => setEditor((now) => (now?.opening === editor.opening ? null : now))}
          />
        </div>
      ) : (
        <button type="button" className="k-btn primary self-start" onClick={() => open(null)}>
          <Plus className="i" />
          باقة جديدة
        </button>
      )}
      <PanelCard title="الباقات">
        <ReadState read={read} />
        {bundles?.length === 0 && <p className="k-faint py-1.5">لا باقات بعد.</p>}
        <ul aria-label="الباقات" className="-mx-4">
          {bundles?.map((bundle) => (
            <li key={bundle.id} className="border-line border-t first:border-t-0">
              <button
                type="button"
                className="flex w-full items-center gap-3 px-4 py-2 text-start hover:bg-raised"
                onClick={() => open(bundle)}
              >
                <span className="k-grow">
                  <b>
                    <bdi dir="rtl">{bundle.title}</bdi>
                  </b>
                  {` — ${formatNumber(bundle.products.length)} منتجات`}
                </span>
                <span className={bundle.active ? 'k-good' : 'k-faint'}>{bundle.active ? 'مفعّلة' : 'متوقفة'}</span>
              </button>
            </li>
          ))}
        </ul>
      </PanelCard>
    </PanelStack>
  )
}
