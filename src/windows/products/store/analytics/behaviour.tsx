import type { SearchCount, StoreAnalyticsDashboard } from '../../../../api/kestav/storeAnalytics'
import { formatNumber } from '../../../../format'
import { PanelCard } from '../../../../ui/PanelCard'
import { formatPercentOrDash } from '../Percent'
import { CountedList } from './CountedList'

type Behaviour = Pick<StoreAnalyticsDashboard, 'behaviour'>

/** From the visit to the order: each step's bar against the widest step. */
export function StoreFunnel({ behaviour: { funnel, removed_from_cart } }: Behaviour) {
  const most = Math.max(1, ...funnel.map(({ count }) => count))
  return (
    <PanelCard title="مسار الشراء">
      <ol aria-label="مسار الشراء" className="-mx-4">
        {funnel.map(({ step, count }) => (
          <li key={step} className="k-share">
            <span className="flex justify-between gap-4">
              {step}
              <b>{formatNumber(count)}</b>
            </span>
            <span className="meter block">
              <i style={{ width: `${(100 * count) / most}%` }} />
            </span>
          </li>
        ))}
      </ol>
      <p className="k-faint pt-1.5 text-xs">
        أُزيل من السلة: {formatNumber(removed_from_cart)} — كل حدث يُحسب مرة واحدة حتى مع التحديث أو إعادة المحاولة.
      </p>
    </PanelCard>
  )
}

const searchRows = (searches: readonly SearchCount[]) =>
  searches.map(({ query, count }) => ({ key: query, name: query, count }))

export const StoreSearches = ({ behaviour }: Behaviour) => (
  // The marks keep "%" behind its number.
  <PanelCard
    title={`البحث — ${formatNumber(behaviour.searches)} عملية، بلا نتائج \u2066${formatPercentOrDash(behaviour.no_result_rate)}\u2069`}
  >
    <h3 className="k-bad font-semibold">بحثوا عنه ولم يجدوه</h3>
    <CountedList label="بحثوا عنه ولم يجدوه" rows={searchRows(behaviour.top_no_results)} emptyText="لا يوجد." />
    <h3 className="pt-2.5 font-semibold">الأكثر بحثاً</h3>
    <CountedList label="الأكثر بحثاً" rows={searchRows(behaviour.top_searches)} />
  </PanelCard>
)
