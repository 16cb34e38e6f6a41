import { useState } from 'react'
import { SessionStore } from '../../../state/session'
import { WindowStore } from '../../../state/windows'
import { SegmentedChoice } from '../../../ui/fields/SegmentedChoice'
import { useRead } from '../../../ui/lists/useRead'
import { ReadState } from '../ReadState'
import { StoreFunnel, StoreSearches } from './analytics/behaviour'
import { TopProducts, UnmetDemand } from './analytics/demand'
import { dashboardQuery, type StorePeriod } from './analytics/queries'
import { RecommendationImpact } from './analytics/RecommendationImpact'
import { StoreSalesCards } from './analytics/StoreSalesCards'
import { StoreSettingsPanel } from './analytics/StoreSettingsPanel'
import { StoreSpeed } from './analytics/StoreSpeed'
import { PanelStack } from './PanelStack'

const PERIODS: readonly { value: StorePeriod; label: string }[] = [
  { value: 7, label: 'آخر 7 أيام' },
  { value: 30, label: 'آخر 30 يوماً' },
  { value: 90, label: 'آخر 90 يوماً' },
]

/** How the online store does, and what its administrator decides about it. */
export function StoreAnalyticsWindow() {
  const active = WindowStore((s) => s.active === 'storeAnalytics')
  const isAdmin = SessionStore((s) => s.session?.user.role === 'admin')
  const [days, setDays] = useState<StorePeriod>(30)
  const read = useRead({ ...dashboardQuery(days), enabled: active })
  const { data: figures, isPlaceholderData } = read
  // The sections stay behind a period that could not be read: something may have been typed there.
  const [shown, setShown] = useState(figures)
  if (figures && figures !== shown) setShown(figures)
  return (
    <div className="k-frame-body">
      <div className="flex flex-wrap items-center gap-x-6 gap-y-2">
        <p className="k-soft min-w-80 flex-1 text-xs">
          سلوك التسوق من زيارات المتجر (عدا من أوقف التخصيص)، والمبيعات من فواتير المتجر الفعلية. الهامش تقديري (السعر −
          الكلفة المسجلة) وليس الربح المحاسبي.
        </p>
        <SegmentedChoice label="الفترة" value={days} options={PERIODS} onChange={setDays} />
      </div>
      <ReadState read={read} />
      {!figures && read.isFetching && <p className="k-soft">جارٍ التحميل…</p>}
      <div className={figures ? 'contents' : 'hidden'}>
        <PanelStack>
          {isAdmin && <StoreSettingsPanel enabled={active && figures !== undefined} />}
          {shown && (
            <div
              className="grid grid-cols-1 gap-2.5 transition-opacity aria-busy:opacity-60 [&>.pair]:grid [&>.pair]:grid-cols-1 [&>.pair]:gap-2.5 lg:[&>.pair]:grid-cols-2"
              aria-busy={isPlaceholderData}
            >
              <StoreSalesCards {...shown} />
              <div className="pair">
                <StoreFunnel {...shown} />
                <StoreSearches {...shown} />
              </div>
              <RecommendationImpact {...shown} isAdmin={isAdmin} />
              <div className="pair">
                <TopProducts {...shown} />
                <UnmetDemand {...shown} />
              </div>
              <StoreSpeed {...shown} />
            </div>
          )}
        </PanelStack>
      </div>
    </div>
  )
}
