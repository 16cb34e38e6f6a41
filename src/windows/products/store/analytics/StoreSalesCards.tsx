import type { StoreAnalyticsDashboard } from '../../../../api/kestav/storeAnalytics'
import { formatNumber } from '../../../../format'
import { Money } from '../../../../ui/Money'
import { PanelCard } from '../../../../ui/PanelCard'
import { StatBox } from '../../../../ui/StatBox'
import { Percent } from '../Percent'

type StoreSalesCardsProps = Pick<StoreAnalyticsDashboard, 'sales' | 'behaviour'>

export const StoreSalesCards = ({ sales, behaviour }: StoreSalesCardsProps) => (
  <PanelCard title="المبيعات الفعلية من المتجر">
    <div className="grid grid-cols-2 gap-2 pb-1.5 lg:grid-cols-4">
      <StatBox label="طلبات قائمة" value={formatNumber(sales.orders)} />
      <StatBox label="قيمة الطلبات (مع التوصيل)" value={<Money amount={sales.revenue} exact />} />
      <StatBox label="متوسط قيمة الطلب" value={<Money amount={sales.average_order_value} exact />} />
      <StatBox label="قطع لكل طلب" value={String(sales.units_per_order)} />
      <StatBox
        label="هامش إجمالي تقديري"
        value={
          <>
            <Money amount={sales.estimated_margin} exact /> (<Percent value={sales.estimated_margin_pct} />)
          </>
        }
      />
      <StatBox label="معدل التحويل" value={<Percent value={behaviour.conversion_rate} />} />
      <StatBox label="الإلغاء" value={<Percent value={sales.cancel_rate} />} />
      <StatBox label="الإرجاع" value={<Percent value={sales.return_rate} />} />
    </div>
  </PanelCard>
)
