import type { StoreAnalyticsDashboard } from '../../../../api/kestav/storeAnalytics'
import { formatNumber } from '../../../../format'
import { formatAmount } from '../../../../ui/formatMoney'
import { Money } from '../../../../ui/Money'
import { PanelCard } from '../../../../ui/PanelCard'
import { wordLabel } from '../../../../ui/wordLabel'
import { Percent } from '../Percent'
import { HoldoutExperiment } from './HoldoutExperiment'

const RecommendationSectionLabels = {
  accessories: 'ملحقات متوافقة',
  bought_together: 'يُشترى عادة معه',
  upgrades: 'خيار أفضل',
  similar: 'منتجات مشابهة',
  bundles: 'الباقات',
  cart: 'قد تحتاج أيضاً (السلة)',
  for_you: 'مقترح لك',
  after_purchase: 'مكمّلات لمشترياتك',
  budget: 'ضمن ميزانيتك',
}

type RecommendationImpactProps = Pick<StoreAnalyticsDashboard, 'recommendations'> & { isAdmin: boolean }

export const RecommendationImpact = ({ recommendations, isAdmin }: RecommendationImpactProps) => (
  <PanelCard title={`أثر التوصيات — مبيعات منسوبة ${formatAmount(recommendations.attributed_value)}`}>
    <p className="k-faint pb-2 text-xs">
      النقرة ليست بيعاً: تُنسب القطعة لقسم التوصيات فقط إذا نقرها الزائر نفسه هناك ثم طلبها خلال 7 أيام، والطلب ما زال
      قائماً.
    </p>
    <div className="-mx-4 overflow-x-auto border-line border-y">
      <table className="k-table compact min-w-160" aria-label="أثر التوصيات">
        <thead>
          <tr>
            <th className="w-1/4">القسم</th>
            <th>ظهور</th>
            <th>نقرات</th>
            <th>نسبة النقر</th>
            <th>قطع مبيعة</th>
            <th className="w-40">قيمتها</th>
          </tr>
        </thead>
        <tbody>
          {recommendations.sections.map(({ section, views, clicks, ctr, attributed_sales, attributed_value }) => (
            <tr key={section}>
              <td>{wordLabel(RecommendationSectionLabels, section)}</td>
              <td>{formatNumber(views)}</td>
              <td>{formatNumber(clicks)}</td>
              <td>
                <Percent value={ctr} />
              </td>
              <td>{formatNumber(attributed_sales)}</td>
              <td>
                <Money amount={attributed_value} exact />
              </td>
            </tr>
          ))}
          {recommendations.sections.length === 0 && (
            <tr>
              <td colSpan={6}>لا بيانات بعد.</td>
            </tr>
          )}
        </tbody>
      </table>
    </div>
    <HoldoutExperiment experiment={recommendations.experiment} isAdmin={isAdmin} />
  </PanelCard>
)
