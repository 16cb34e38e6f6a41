import type { StoreAnalyticsDashboard } from '../../../../api/kestav/storeAnalytics'
import { formatNumber } from '../../../../format'
import { PanelCard } from '../../../../ui/PanelCard'
import { CountedList } from './CountedList'

export const TopProducts = ({ sales }: Pick<StoreAnalyticsDashboard, 'sales'>) => (
  <PanelCard title="الأكثر طلباً">
    <CountedList
      label="الأكثر طلباً"
      rows={sales.top_products.map(({ product_id, name, units }) => ({
        key: product_id,
        name,
        count: `${formatNumber(units)} قطعة`,
      }))}
      emptyText="لا طلبات في هذه الفترة."
    />
  </PanelCard>
)

/** What customers wanted and could not have. */
export const UnmetDemand = ({ unmet_demand }: Pick<StoreAnalyticsDashboard, 'unmet_demand'>) => (
  <PanelCard title="طلب غير مُلبّى">
    <h3 className="font-semibold">شاهدوه وهو بلا رصيد</h3>
    <CountedList
      label="شاهدوه وهو بلا رصيد"
      rows={unmet_demand.viewed_out_of_stock.map(({ product_id, name, views }) => ({
        key: product_id,
        name,
        count: `${formatNumber(views)} مشاهدة`,
      }))}
      emptyText="لا يوجد."
    />
    <h3 className="pt-2.5 font-semibold">طلبات «اطلب توفيره»</h3>
    <CountedList
      label="طلبات «اطلب توفيره»"
      rows={unmet_demand.availability_requests.map(({ catalog_id, title, requests }) => ({
        key: catalog_id,
        name: title,
        count: formatNumber(requests),
      }))}
      emptyText="لا يوجد."
    />
  </PanelCard>
)
