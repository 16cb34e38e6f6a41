import type { StoreAnalyticsDashboard } from '../../../../api/kestav/storeAnalytics'
import { formatNumber } from '../../../../format'
import { PanelCard } from '../../../../ui/PanelCard'
import { wordLabel } from '../../../../ui/wordLabel'

const StorePageLabels = {
  all: 'كل الصفحات',
  home: 'الرئيسية',
  category: 'الأقسام',
  search: 'البحث',
  product: 'صفحة المنتج',
  cart: 'السلة',
  checkout: 'إتمام الطلب',
  compare: 'المقارنة',
  other: 'أخرى',
}

const SLOWEST_SHOWN = 8

export const StoreSpeed = ({ vitals, server }: Pick<StoreAnalyticsDashboard, 'vitals' | 'server'>) => (
  <PanelCard title="سرعة المتجر">
    <p className="k-faint pb-2 text-xs">
      من متصفحات الزوار الحقيقيين (الشريحة <bdi dir="ltr">75%</bdi>). الأهداف: <bdi dir="ltr">LCP ≤ 2.5</bdi> ث،{' '}
      <bdi dir="ltr">INP ≤ 200 ms</bdi>، <bdi dir="ltr">CLS ≤ 0.1</bdi>.
    </p>
    <div className="-mx-4 overflow-x-auto border-line border-y">
      <table className="k-table compact min-w-160" aria-label="سرعة الصفحات">
        <thead>
          <tr>
            <th>الصفحة</th>
            <th className="w-28">عينات</th>
            <th>LCP</th>
            <th>INP</th>
            <th>CLS</th>
          </tr>
        </thead>
        <tbody>
          {vitals.map(({ page, samples, lcp_p75_ms, inp_p75_ms, cls_p75, passes }) => (
            <tr key={page}>
              <td>{wordLabel(StorePageLabels, page)}</td>
              <td>{formatNumber(samples)}</td>
              <td>
                <Measure value={milliseconds(lcp_p75_ms)} passes={passes.lcp} />
              </td>
              <td>
                <Measure value={milliseconds(inp_p75_ms)} passes={passes.inp} />
              </td>
              <td>
                <Measure value={cls_p75 === null ? '—' : String(cls_p75)} passes={passes.cls} />
              </td>
            </tr>
          ))}
          {vitals.length === 0 && (
            <tr>
              <td colSpan={5}>لا قياسات بعد — تُجمع من زيارات المتجر الجديد.</td>
            </tr>
          )}
        </tbody>
      </table>
    </div>
    <h3 className="pt-3 font-semibold">زمن استجابة الخادم (منذ آخر تشغيل)</h3>
    <ul aria-label="زمن استجابة الخادم" className="grid grid-cols-1 gap-x-8 pb-1.5 lg:grid-cols-2">
      {server.rows.slice(0, SLOWEST_SHOWN).map(({ endpoint, count, p50_ms, p95_ms }) => (
        <li key={endpoint} className="flex items-baseline justify-between gap-4 border-line border-b py-1">
          <span className="k-ltr k-cut" title={endpoint}>
            {endpoint}
          </span>
          <span className="k-ltr k-soft whitespace-nowrap">
            {`P50 ${p50_ms} ms · P95 ${p95_ms} ms (${formatNumber(count)})`}
          </span>
        </li>
      ))}
    </ul>
  </PanelCard>
)

const milliseconds = (value: number | null) => (value === null ? '—' : `${formatNumber(value)} ms`)

const Measure = ({ value, passes }: { value: string; passes: boolean | null }) => (
  <>
    <span className="k-ltr">{value}</span> <TargetVerdictChip passes={passes} />
  </>
)

/** The server's verdict; the page compares nothing itself. */
const TargetVerdictChip = ({ passes }: { passes: boolean | null }) =>
  passes === null ? (
    <span className="k-faint">—</span>
  ) : (
    <span className={passes ? 'k-good' : 'k-bad'}>{passes ? 'ضمن الهدف' : 'خارج الهدف'}</span>
  )
